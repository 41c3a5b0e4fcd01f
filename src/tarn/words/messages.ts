// Small tables of texts that are worded for a language the caller names, each row in English and Chinese.
export type Language = 'en' | 'zh'
export type MessageValues = Readonly<Record<string, string | number>>
export type MessageTable<Key extends string> = Readonly<Record<Key, readonly [en: string, zh: string]>>

/** A placeholder without a value stays in the text. */
export function fillPlaceholders(text: string, values: MessageValues): string {
  return text.replace(/\{(\w+)\}/g, (whole, name: string) =>
    Object.hasOwn(values, name) ? String(values[name]) : whole,
  )
}

export function messagesFrom<Key extends string>(table: MessageTable<Key>) {
  return (language: Language, key: Key, values: MessageValues = {}): string =>
    fillPlaceholders(table[key][language === 'zh' ? 1 : 0], values)
}
