// The code of an app on a phone is all there.
export const isAppNewer = async (): Promise<boolean> => false
export const loadNewerApp = (): void => {}
