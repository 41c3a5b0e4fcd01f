// The code of an app on a phone is all there.
export const isNewerAppAvailable = async (): Promise<boolean> => false
export const reloadApp = (): void => {}
