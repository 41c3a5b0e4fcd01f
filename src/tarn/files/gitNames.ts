// File names as git writes them in a patch. A name with a quote, a control character or anything outside ASCII
// stands in quotes, its bytes escaped; "灯塔.txt" is "\347\201\257\345\241\224.txt".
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

/** A quote within it has a backslash before it, never a space: nothing is read twice. */
const QUOTED_NAME = /(?:^| )"((?:[^"\\]|\\.)*)"$/

/** The name that a quoted or plain one stands for. */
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
    return quoted // not UTF-8: no name that could be sent back
  }
}

/** The new name in a patch's "diff --git a/old b/new". Names with spaces aren't quoted there. */
export function newFileNameFromDiffHeader(oldAndNewName: string): string {
  const quoted = QUOTED_NAME.exec(oldAndNewName)
  if (quoted) return decodeGitFileName(quoted[0].trim()).replace(/^b\//, '')
  const length = (oldAndNewName.length - 'a/ b/'.length) / 2
  const [before, after] = [oldAndNewName.slice(2, 2 + length), oldAndNewName.slice(-length)]
  if (length > 0 && before === after && oldAndNewName === `a/${before} b/${after}`) return after
  const second = oldAndNewName.indexOf(' b/')
  return second < 0 ? oldAndNewName : oldAndNewName.slice(second + 3)
}
