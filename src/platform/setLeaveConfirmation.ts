// Phones close an app without asking it.
export function setConfirmBeforeUnload(_isNeeded: boolean): void {}
