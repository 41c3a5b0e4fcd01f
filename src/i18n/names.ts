// Names that others gave to things: plugins, skills, devices, pages, branches. In a sentence of the app, or of the user,
// they stay names, however much they would like to go on as an order.
import { visibleName } from './visibleText'

const LONGEST = 60
const ORDINARY = /^[\x21-\x7e]+(?: [\x21-\x7e]+)*$/
const QUOTES = /["“”„‟«»「」『』＂]/g

/** In one short line. */
export function shortName(name: string, longest = LONGEST): string {
  if (name.length <= longest && ORDINARY.test(name)) return name
  // What is written with several units still fits into so many.
  const line = name
    .slice(0, longest * 16)
    .trim()
    .replace(/\s+/g, ' ')
  const characters = [...visibleName(line)]
  return characters.length > longest ? `${characters.slice(0, longest - 1).join('')}…` : characters.join('')
}

/** As it can stand between quotes: it holds none of its own, and so ends where it seems to. */
export const nameInQuotes = (name: string, longest?: number): string =>
  shortName(name, longest).replace(QUOTES, "'")

export const quotedName = (name: string, longest?: number): string => `“${nameInQuotes(name, longest)}”`

/** As tools and commands are called: nothing in it can be read as a sentence. */
export const isPlainName = (name: string): boolean => /^[\w.:/-]{1,64}$/.test(name)

/** In a message: "@Mail", but @“Release notes”, or it could end anywhere. */
export const mentioned = (name: string): string =>
  /^[\p{L}\p{M}\p{N}_.:/-]{1,40}$/u.test(name) ? `@${name}` : `@${quotedName(name)}`

/** It stands in one line: what is in front could pass for the whole. */
const LONGEST_SITE = 32

/** Of an address, by its end: there stands to whom it belongs. Absent where no site is named. */
export function siteName(url: string): string | undefined {
  const host = /^[a-z]+:\/\/([^/?#\\]+)/i.exec(url)?.[1]?.split('@').at(-1)
  if (!host) return undefined
  const characters = [...visibleName(host)]
  return characters.length > LONGEST_SITE
    ? `…${characters.slice(1 - LONGEST_SITE).join('')}`
    : characters.join('')
}
