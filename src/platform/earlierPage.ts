// Phones never lose what lies behind a screen.
export const returnToEarlierPage = (): boolean => false
export const pathOfPage = (): string => ''
