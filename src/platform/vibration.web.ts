// Browsers stay still.
export const vibration: typeof import('./vibration').vibration | null = null
