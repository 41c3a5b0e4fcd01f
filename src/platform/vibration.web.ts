// Browsers have no haptic feedback.
export const vibration: typeof import('./vibration').vibration | null = null
