/** Also true on iPads. Browsers on other devices don't support this style. */
export const isIPhone = (): boolean => CSS.supports('-webkit-touch-callout', 'none')
