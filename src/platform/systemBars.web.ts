// Sets the color of the browser's window, so that no white edge is visible while a page loads.
export function StatusBar(_: { style: 'light' | 'dark'; animated?: boolean }) {
  return null
}

export function setWindowBackground(color: string): void {
  document.documentElement.style.backgroundColor = color
  for (const bar of document.querySelectorAll('meta[name="theme-color"]')) bar.setAttribute('content', color)
}

export function setNavigationBarStyle(_style: 'light' | 'dark'): void {}
