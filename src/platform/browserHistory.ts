// Only needed in browsers. On phones, the app never loses its previous screens.
export const goBackInBrowser = (): boolean => false
export const currentUrlPath = (): string => ''
