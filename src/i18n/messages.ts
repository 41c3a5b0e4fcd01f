// Small tables of texts that are worded for a language the caller names.
import type { InEachLanguage, Language } from './language'
import { fillPlaceholders, type TextVariables } from './translate'

export function messagesFrom<Key extends string>(table: Readonly<Record<Key, InEachLanguage>>) {
  return (language: Language, key: Key, values: TextVariables = {}): string =>
    fillPlaceholders(table[key][language], values)
}
