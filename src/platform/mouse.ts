// Whether the app is used with a mouse, and so probably with a real keyboard. Never the case on phones.
export const hasMouse = (): boolean => false
