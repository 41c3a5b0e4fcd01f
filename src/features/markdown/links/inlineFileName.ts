// Recognizes file names in inline code, and formats paths so that they wrap well.
import { hasMouse } from '@/platform/mouse'
import { stripPathPosition } from '@/tarn/files/localPaths'
import { baseName } from '@/tarn/files/paths'

const MAX_PATH_LENGTH = 240
const ABSOLUTE_PATH =
  /^(?:[A-Za-z]:[\\/].|\\\\[^\\]+\\.|\/(?:Users|home|tmp|var|etc|opt|mnt|Volumes|private|root)\/.)/
const COMMAND =
  /^(?:npm|bun|yarn|pnpm|git|cd|ls|cat|rm|cp|mv|mkdir|echo|python|node|curl|chmod|npx|uv|pip|pytest|vitest)\s/i
const KNOWN_FILE_NAME = /^(?:dockerfile|makefile|gemfile|license)$/i
const EXTENSION = /.\.(?:[a-z][a-z0-9+-]{0,11}|7z)$/i

/** Returns the name of the file that inline code refers to, or null if the code isn't a path. */
export function inlineFileName(inlineCode: string): string | null {
  const text = stripSurroundingQuotes(inlineCode.trim())
  if (text === '' || text.length > MAX_PATH_LENGTH || /[\r\n\t]|:\/\//.test(text)) return null
  const { path } = stripPathPosition(text)
  const isAbsolute = ABSOLUTE_PATH.test(path)
  if (!isAbsolute && /\s/.test(path) && looksLikeCommand(path)) return null
  const name = baseName(path)
  // biome-ignore lint/suspicious/noControlCharactersInRegex: file names don't contain control characters
  if (/^(?:[\\/]*|\.\.?)$/.test(name) || /[<>:"|?*\0-\x1f]/.test(name)) return null
  return isAbsolute || KNOWN_FILE_NAME.test(name) || EXTENSION.test(name) ? name : null
}

function looksLikeCommand(path: string): boolean {
  if (COMMAND.test(path) || /\s--?[A-Za-z0-9]/.test(path) || /[|&;><]/.test(path)) return true
  return (path.match(/\s+/g)?.length ?? 0) > 2
}

export function stripSurroundingQuotes(text: string): string {
  const quoted = text.length > 1 && /^["']/.test(text) && text.endsWith(text.charAt(0))
  return quoted ? text.slice(1, -1) : text
}

/**
 * Prepares any text that may contain paths for display. Inserts an invisible joiner after each drive letter, so that
 * "C:" stays on the same line as the separator after it. Not with a mouse, because users would copy the joiner as part
 * of the path.
 */
export function formatDisplayPath(text: string): string {
  if (!text.includes(':') || hasMouse()) return text
  return text.replace(/(^|[^A-Za-z0-9_/:])([A-Za-z]:)(?=\\|\/(?!\/))/g, '$1$2\u2060')
}
