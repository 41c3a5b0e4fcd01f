// Decodes file names in git patches. If a name contains a quote, a control character or a non-ASCII character, git puts
// it in quotes and escapes its bytes: "灯塔.txt" becomes "\347\201\257\345\241\224.txt".
import { addressPart } from '@tarn/shared/addressPart'

const ESCAPES = new Map([
  ['a', '\x07'],
  ['b', '\b'],
  ['t', '\t'],
  ['n', '\n'],
  ['v', '\v'],
  ['f', '\f'],
  ['r', '\r'],
])

/**
 * Matches a quoted name at the end of a text. Quotes inside the name are escaped, which also keeps the search linear.
 */
const QUOTED_NAME = /(?:^| )"((?:[^"\\]|\\.)*)"$/

/** Decodes a file name as git writes it, with or without quotes. */
export function decodeGitFileName(gitName: string): string {
  const quoted = gitName.startsWith('"') ? QUOTED_NAME.exec(gitName)?.[1] : undefined
  if (quoted === undefined) return gitName
  const bytes = quoted.replace(/\\([0-7]{3})|\\(.)|[^\\]+/g, (run, octal?: string, escaped?: string) => {
    if (octal) return `%${Number.parseInt(octal, 8).toString(16).padStart(2, '0')}`
    return addressPart(escaped ? (ESCAPES.get(escaped) ?? escaped) : run)
  })
  try {
    return decodeURIComponent(bytes)
  } catch {
    return quoted // Not valid UTF-8, so keep the escaped name.
  }
}

/**
 * Returns the new name from the text "a/old b/new", which follows "diff --git" in a patch. Git doesn't quote names with
 * spaces there.
 */
export function newFileNameFromDiffHeader(oldAndNewName: string): string {
  const quoted = QUOTED_NAME.exec(oldAndNewName)
  if (quoted) return decodeGitFileName(quoted[0].trim()).replace(/^b\//, '')
  const length = (oldAndNewName.length - 'a/ b/'.length) / 2
  const [before, after] = [oldAndNewName.slice(2, 2 + length), oldAndNewName.slice(-length)]
  if (length > 0 && before === after && oldAndNewName === `a/${before} b/${after}`) return after
  const second = oldAndNewName.indexOf(' b/')
  return second < 0 ? oldAndNewName : oldAndNewName.slice(second + 3)
}
