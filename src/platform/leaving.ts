// Phones close an app without asking it.
export function askBeforeLeaving(_isNeeded: boolean): void {}
