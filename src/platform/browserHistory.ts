// Phones never lose what lies behind a screen.
export const goBackInBrowser = (): boolean => false
export const browserPath = (): string => ''
