// Does nothing on phones, because they close apps without notifying them.
export function setConfirmBeforeUnload(_isNeeded: boolean): void {}
