// Names that others gave to things: plugins, skills, devices, pages, branches. In a sentence of the app, or of the user,
// they stay names, however much they would like to go on as an order.
import { passesForPlain } from './plainLetters'
import { nameOf, visibleName } from './visibleText'

const LONGEST = 60
const ORDINARY = /^[\x21-\x7e]+(?: [\x21-\x7e]+)*$/
/** And what can't be told from them. */
const QUOTES = /["“”„‟«»「」『』＂〝〞〟″ˮ❝❞]|['‘’]{2,}/g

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

/** In any script, some of which have letters that look like blanks. */
export const isOneWord = (name: string, longest = 40): boolean =>
  name.length <= longest && /^[\p{L}\p{M}\p{N}_.:/-]+$/u.test(name) && visibleName(name) === name

/** In a message: "@Mail", but @“Release notes”, or it could end anywhere. */
export const mentioned = (name: string): string => `@${isOneWord(name) ? name : quotedName(name)}`

const GOES_ON = /^[.:/-]*[\p{L}\p{M}\p{N}_]/u
const IS_HAN = /^\p{Script=Han}/u

/**
 * Whether a message has this name in it, with its quotes or without them. "@GitHub" doesn't mention Git, nor "@Google Drive"
 * Google where there is one of that name among `others`.
 */
export function isMentioned(text: string, name: string, others: readonly string[] = []): boolean {
  const longer = others.filter(other => other !== name && other.startsWith(name))
  // Chinese has no blanks between words, but a Chinese name may be the beginning of another one.
  const isMeant = (rest: string) =>
    (!GOES_ON.test(rest) || (IS_HAN.test(rest) && /[\w.:/-]$/.test(name))) &&
    !longer.some(other => beginsWith(rest, other.slice(name.length)))
  return (!isOneWord(name) && text.includes(mentioned(name))) || text.split(`@${name}`).slice(1).some(isMeant)
}

/** As whole words. */
export function beginsWith(text: string, words: string): boolean {
  const rest = text.slice(words.length)
  return text.startsWith(words) && (!GOES_ON.test(rest) || IS_HAN.test(rest))
}

/**
 * As browsers read an address: a name before "@" is none of the host's, a backslash ends it too, "%2e" is a point, and
 * no number of noughts makes another port.
 */
export function hostOf(url: string): string | undefined {
  const [, authority] = HOST.exec(url.trim().replace(/[\t\r\n]/g, '')) ?? []
  const host = authority?.split('@').at(-1) ?? ''
  const plain = host.replace(/%[2-7][\da-f]/gi, decodeURIComponent).replace(/:0+(?=\d)/, ':')
  return plain.toLowerCase() || undefined
}

const HOST = /^(?!data:|javascript:)(?:(?:https?|wss?):[\\/]*|[a-z][a-z\d+.-]*:\/\/)([^\\/?#]+)/i

/** By its end: there stands to whom it belongs. Letters that pass for others don't. */
export function hostName(host: string, longest = LONGEST): string {
  const seen = passesForPlain(host) ? host.replace(/[^\x20-\x7e]/gu, letter => `⟨${nameOf(letter)}⟩`) : host
  const characters = [...visibleName(seen)]
  return characters.length > longest ? `…${characters.slice(1 - longest).join('')}` : characters.join('')
}

/** It stands in one line: what is in front could pass for the whole. */
const LONGEST_SITE = 32

/** Absent where an address names no site. */
export function siteName(url: string): string | undefined {
  const host = hostOf(url)
  return host && hostName(host, LONGEST_SITE)
}

const BEFORE_PATH = /^[a-z]+:[\\/]*[^\\/?#]*/i
const LONGEST_PATH = 200

/** Where it leads: from its host on, and without whatever stands before that. */
export function addressName(url: string): string {
  const host = hostOf(url)
  const path = host ? url.trim().replace(BEFORE_PATH, '') : url
  const shown = path.length > LONGEST_PATH ? `${path.slice(0, LONGEST_PATH)}…` : path
  return host ? hostName(host) + shown : shown
}
