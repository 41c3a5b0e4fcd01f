// Whether the app is used with a mouse, and so with a real keyboard. Phones never are.
export const hasMouse = (): boolean => false
