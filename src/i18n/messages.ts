// Small tables of texts that are worded for a language the caller names.
import type { InEachLanguage, Language } from './language'
import { chooseForm, fillPlaceholders, type TextVariables } from './translate'

export function messagesFrom<Key extends string>(table: Readonly<Record<Key, InEachLanguage>>) {
  return (language: Language, key: Key, values: TextVariables = {}): string =>
    fillPlaceholders(chooseForm(table[key][language], values), values)
}
