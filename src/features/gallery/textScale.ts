// Not needed on phones, where the system setting changes the text size.
export const canSetTextScale = false

export function setTextScale(_scale: number): void {}
