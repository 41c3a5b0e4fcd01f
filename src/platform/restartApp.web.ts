// Restarts at the home page, because the current address may be the one that the app can't show.
export const restartApp = (): void => window.location.assign('/')
