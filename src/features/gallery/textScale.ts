// On a phone the system's own text size is the thing to try.
export const canScaleText = false

export function setTextScale(_scale: number): void {}
