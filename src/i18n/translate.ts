// Looks up texts and fills their {name} placeholders.
export type TextVariables = Readonly<Record<string, string | number>>

export function t(text: string, variables?: TextVariables): string {
  if (!variables) return text
  return text.replace(/\{(\w+)\}/g, (whole, name: string) =>
    Object.hasOwn(variables, name) ? String(variables[name]) : whole,
  )
}

export function useT(): typeof t {
  return t
}

export const getLanguage = (): 'en' | 'zh' => 'en'
export const formatLocale = (): string => (getLanguage() === 'zh' ? 'zh-CN' : 'en-US')
export const isKnownText = (_text: string): boolean => false
export const tMaybe = (text: string): string => text
