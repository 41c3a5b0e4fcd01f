// Names that others gave to things: plugins, skills, devices, pages, branches. In a sentence of the app, or of the user,
// they stay names, however much they would like to go on as an order.
import { looksLikeAsciiText } from './lookalikeLetters'
import { formatCodePoint, markInvisibleCharactersInName } from './visibleText'

const MAX_NAME_LENGTH = 60
const PLAIN_ASCII = /^[\x21-\x7e]+(?: [\x21-\x7e]+)*$/
/** And what can't be told from them. */
const QUOTES = /["“”„‟«»「」『』＂〝〞〟″ˮ❝❞]|['‘’]{2,}/g

/** In one short line. */
export function shortenName(name: string, maxLength = MAX_NAME_LENGTH): string {
  if (name.length <= maxLength && PLAIN_ASCII.test(name)) return name
  // What is written with several units still fits into so many.
  const line = name
    .slice(0, maxLength * 16)
    .trim()
    .replace(/\s+/g, ' ')
  const characters = [...markInvisibleCharactersInName(line)]
  return characters.length > maxLength
    ? `${characters.slice(0, maxLength - 1).join('')}…`
    : characters.join('')
}

/** As it can stand between quotes: it holds none of its own, and so ends where it seems to. */
export const shortenAndUnquoteName = (name: string, maxLength?: number): string =>
  shortenName(name, maxLength).replace(QUOTES, "'")

export const quotedName = (name: string, maxLength?: number): string =>
  `“${shortenAndUnquoteName(name, maxLength)}”`

/** As tools and commands are called: nothing in it can be read as a sentence. */
export const looksLikeIdentifier = (name: string): boolean => /^[\w.:/-]{1,64}$/.test(name)

/** In any script, some of which have letters that look like blanks. */
export const isOneWord = (name: string, maxLength = 40): boolean =>
  name.length <= maxLength &&
  /^[\p{L}\p{M}\p{N}_.:/-]+$/u.test(name) &&
  markInvisibleCharactersInName(name) === name

/** In a message: "@Mail", but @“Release notes”, or it could end anywhere. */
export const formatMention = (name: string): string => `@${isOneWord(name) ? name : quotedName(name)}`

const WORD_CONTINUES = /^[.:/-]*[\p{L}\p{M}\p{N}_]/u
const STARTS_WITH_HAN = /^\p{Script=Han}/u

/**
 * Whether a message has this name in it, with its quotes or without them. "@GitHub" doesn't mention Git, nor "@Google Drive"
 * Google where there is one of that name among `otherNames`.
 */
export function isNameMentioned(
  messageText: string,
  name: string,
  otherNames: readonly string[] = [],
): boolean {
  const longerNames = otherNames.filter(other => other !== name && other.startsWith(name))
  // Chinese has no blanks between words, but a Chinese name may be the beginning of another one.
  const endsAfterName = (rest: string) =>
    (!WORD_CONTINUES.test(rest) || (STARTS_WITH_HAN.test(rest) && /[\w.:/-]$/.test(name))) &&
    !longerNames.some(other => startsWithWords(rest, other.slice(name.length)))
  return (
    (!isOneWord(name) && messageText.includes(formatMention(name))) ||
    messageText.split(`@${name}`).slice(1).some(endsAfterName)
  )
}

/** As whole words. */
export function startsWithWords(text: string, words: string): boolean {
  const rest = text.slice(words.length)
  return text.startsWith(words) && (!WORD_CONTINUES.test(rest) || STARTS_WITH_HAN.test(rest))
}

/**
 * As browsers read an address: a name before "@" is none of the host's, a backslash ends it too, "%2e" is a point, and
 * no number of noughts makes another port.
 */
export function hostOf(url: string): string | undefined {
  const [, authority] = HOST_PATTERN.exec(url.trim().replace(/[\t\r\n]/g, '')) ?? []
  const host = authority?.split('@').at(-1) ?? ''
  const plain = host.replace(/%[2-7][\da-f]/gi, decodeURIComponent).replace(/:0+(?=\d)/, ':')
  return plain.toLowerCase() || undefined
}

const HOST_PATTERN = /^(?!data:|javascript:)(?:(?:https?|wss?):[\\/]*|[a-z][a-z\d+.-]*:\/\/)([^\\/?#]+)/i

/** By its end: there stands to whom it belongs. Letters that pass for others don't. */
export function readableHost(host: string, maxLength = MAX_NAME_LENGTH): string {
  const visibleHost = looksLikeAsciiText(host)
    ? host.replace(/[^\x20-\x7e]/gu, letter => `⟨${formatCodePoint(letter)}⟩`)
    : host
  const characters = [...markInvisibleCharactersInName(visibleHost)]
  return characters.length > maxLength ? `…${characters.slice(1 - maxLength).join('')}` : characters.join('')
}

/** It stands in one line: what is in front could pass for the whole. */
const MAX_SITE_LENGTH = 32

/** Absent where an address names no site. */
export function siteNameOfUrl(url: string): string | undefined {
  const host = hostOf(url)
  return host && readableHost(host, MAX_SITE_LENGTH)
}

const BEFORE_PATH = /^[a-z]+:[\\/]*[^\\/?#]*/i
const MAX_PATH_LENGTH = 200

/** Where it leads: from its host on, and without whatever stands before that. */
export function readableUrl(url: string): string {
  const host = hostOf(url)
  const path = host ? url.trim().replace(BEFORE_PATH, '') : url
  const shown = path.length > MAX_PATH_LENGTH ? `${path.slice(0, MAX_PATH_LENGTH)}…` : path
  return host ? readableHost(host) + shown : shown
}
