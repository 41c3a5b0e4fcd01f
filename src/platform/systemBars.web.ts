// The browser's window takes the colour, so that no white edge shows while a page loads.
export function StatusBar(_: { style: 'light' | 'dark'; animated?: boolean }) {
  return null
}

export async function setWindowBackground(color: string): Promise<void> {
  document.documentElement.style.backgroundColor = color
  document.querySelector('meta[name="theme-color"]')?.setAttribute('content', color)
}
