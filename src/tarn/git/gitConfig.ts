// Git's settings, read as git reads them: agents can write them, and what stands in them decides where a push goes.
import { pathFrom } from '../files/paths'

/** In order, by names as "remote.origin.url". Of those with one name the last one counts, or all. */
export interface Setting {
  name: string
  value: string
}

const ESCAPED: ReadonlyMap<string, string> = new Map([
  ['n', '\n'],
  ['t', '\t'],
  ['b', '\b'],
  ['\\', '\\'],
  ['"', '"'],
])

const BLANK = /[^\S\n]*/y
const SECTION = /\[([\w.-]+)(?:[^\S\n]+"((?:[^"\\\n]|\\[^\n])*)")?\]/y
const NAME = /([a-z][a-z\d-]*)[^\S\n]*(=?)/iy

/** Null for what git itself can't read: it then does nothing at all. */
export function settingsIn(config: string): Setting[] | null {
  const text = config.replace(/^\uFEFF/, '').replaceAll('\r\n', '\n')
  const settings: Setting[] = []
  let section: string | null = null
  let at = 0
  const next = (pattern: RegExp) => {
    pattern.lastIndex = at
    const found = pattern.exec(text)
    if (found) at = pattern.lastIndex
    return found
  }
  const toNextLine = () => {
    const end = text.indexOf('\n', at)
    at = end < 0 ? text.length : end + 1
  }
  while (at < text.length) {
    next(BLANK)
    if (at === text.length) break
    if (text[at] === '\n') at++
    else if (text[at] === '#' || text[at] === ';') toNextLine()
    else if (text[at] === '[') {
      const head = next(SECTION)
      if (!head) return null
      const [, group = '', part] = head
      section = group.toLowerCase() + (part === undefined ? '' : `.${part.replace(/\\(.)/g, '$1')}`)
    } else {
      const found = next(NAME)
      if (!found || section === null) return null
      const [, name = '', hasValue] = found
      const isBare = !hasValue && (at === text.length || text[at] === '\n')
      const value = hasValue ? valueHere() : isBare ? '' : null
      if (value === null) return null
      settings.push({ name: `${section}.${name.toLowerCase()}`, value })
    }
  }
  return settings

  /** Up to the end of its line, or of those that it goes on in. A comment doesn't go on. */
  function valueHere(): string | null {
    next(BLANK)
    let value = ''
    let isQuoted = false
    let blanks = ''
    for (; at < text.length; at++) {
      const sign = text.charAt(at)
      if (sign === '\n') break
      if (!isQuoted && (sign === '#' || sign === ';')) {
        toNextLine()
        return value
      }
      if (!isQuoted && /\s/.test(sign)) {
        blanks += sign
        continue
      }
      value += blanks
      blanks = ''
      if (sign === '"') isQuoted = !isQuoted
      else if (sign === '\\') {
        const escaped = text.charAt(++at)
        if (escaped === '\n' || escaped === '') continue
        const meant = ESCAPED.get(escaped)
        if (meant === undefined) return null
        value += meant
      } else value += sign
    }
    at++
    return isQuoted ? null : value
  }
}

export interface WholeConfig {
  /** Every text that was read. */
  texts: string[]
  settings: Setting[]
  /** Something in it counts only sometimes, can't be read, or leads on too far. */
  isUnsure: boolean
}

/** As deep as git goes. */
const DEEPEST = 10

/** A file of settings with those that it includes, each in its place. `read` gives nothing for a file that isn't there. */
export async function wholeConfig(
  path: string,
  text: string,
  home: string | null,
  read: (path: string) => Promise<string>,
  depth = 0,
): Promise<WholeConfig> {
  const own = settingsIn(text)
  const whole: WholeConfig = { texts: [text], settings: [], isUnsure: own === null || depth > DEEPEST }
  if (whole.isUnsure) return whole
  for (const setting of own ?? []) {
    whole.settings.push(setting)
    const { name, value } = setting
    const isAlways = name === 'include.path'
    if (!value || (!isAlways && !/^includeif\..*\.path$/s.test(name))) continue
    const isAtHome = /^~[\\/]/.test(value)
    if ((isAtHome && !home) || /^~[^\\/]/.test(value)) {
      whole.isUnsure = true
      continue
    }
    const place = isAtHome ? pathFrom(home ?? '', value.slice(2)) : pathFrom(pathFrom(path, '..'), value)
    const more = await wholeConfig(place, await read(place), home, read, depth + 1)
    whole.texts.push(...more.texts)
    if (isAlways) whole.settings.push(...more.settings)
    whole.isUnsure ||= more.isUnsure || (!isAlways && more.settings.some(decides))
  }
  return whole
}

/** Where a push goes, or what git takes for its own settings. */
const decides = ({ name }: Setting) => /^(?:remote|url|branch|push|include|includeif|extensions)\./.test(name)
