// Only needed in browsers. On phones, the complete code is installed with the app.
export const isNewerAppAvailable = async (): Promise<boolean> => false
export const reloadApp = (): void => {}
