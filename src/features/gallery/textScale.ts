// Not needed on phones, where the system setting changes the text size.
export const canScaleText = false

export function setTextScale(_scale: number): void {}
