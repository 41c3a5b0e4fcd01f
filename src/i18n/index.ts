// The front door of the app's texts: an English sentence is the key of its translation.
export { formatLocale, getLanguage, t, useT } from './translate'
