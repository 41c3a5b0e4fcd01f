// Browsers have no haptic feedback.
export const vibrationApi: typeof import('./vibrationApi').vibrationApi | null = null
