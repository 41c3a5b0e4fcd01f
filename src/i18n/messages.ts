// Small tables of texts, for code that chooses the language itself.
import type { Language, PerLanguage } from './language'
import { choosePluralForm, fillPlaceholders, type PlaceholderValues } from './translate'

export function createMessageFormatter<Key extends string>(table: Readonly<Record<Key, PerLanguage>>) {
  return (language: Language, key: Key, values: PlaceholderValues = {}): string =>
    fillPlaceholders(choosePluralForm(table[key][language], values), values)
}
