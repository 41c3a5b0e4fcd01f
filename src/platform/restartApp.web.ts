// A browser begins anew at the home: the address it was at may be what the app can't show.
export const restartApp = (): void => window.location.assign('/')
