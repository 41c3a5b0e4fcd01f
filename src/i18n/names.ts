// Makes names from outside the app safe to use in a sentence, for example the name of a plugin or a branch. Otherwise,
// such a name could look like a text of the app, or give instructions to an agent.

import { formatCodePoint, markInvisibleCharactersInName } from './invisibleCharacters'
import { imitatesAsciiText } from './lookalikeLetters'

const MAX_NAME_LENGTH = 60
const PLAIN_ASCII = /^[\x21-\x7e]+(?: [\x21-\x7e]+)*$/
/** Includes characters that look like quotation marks. */
const QUOTES = /["“”„‟«»「」『』＂〝〞〟″ˮ❝❞]|['‘’]{2,}/g

/** Limits the name to one short line. */
export function shortenName(name: string, maxLength = MAX_NAME_LENGTH): string {
  if (name.length <= maxLength && PLAIN_ASCII.test(name)) return name
  // Cut extremely long names first, to save work. A visible character can consist of several code units, so keep 16 for
  // each.
  const line = name
    .slice(0, maxLength * 16)
    .trim()
    .replace(/\s+/g, ' ')
  const characters = [...markInvisibleCharactersInName(line)]
  return characters.length > maxLength
    ? `${characters.slice(0, maxLength - 1).join('')}…`
    : characters.join('')
}

/** For a name that will be quoted. Replaces quotation marks in it, because the quotation could seem to end there. */
export const shortenAndUnquoteName = (name: string, maxLength?: number): string =>
  shortenName(name, maxLength).replace(QUOTES, "'")

export const quotedName = (name: string, maxLength?: number): string =>
  `“${shortenAndUnquoteName(name, maxLength)}”`

/** Whether the name looks like that of a tool or command. Such a name can't be mistaken for a sentence. */
export const looksLikeIdentifier = (name: string): boolean => /^[\w.:/-]{1,64}$/.test(name)

/** Whether the name is a single word in any script, without characters that look like spaces. */
export const isSingleWordName = (name: string, maxLength = 40): boolean =>
  name.length <= maxLength &&
  /^[\p{L}\p{M}\p{N}_.:/-]+$/u.test(name) &&
  markInvisibleCharactersInName(name) === name

/** Formats a mention in a message: "@Mail", but @“Release notes”. The quotation marks show where a longer name ends. */
export const formatMention = (name: string): string => `@${isSingleWordName(name) ? name : quotedName(name)}`

const WORD_CONTINUES = /^[.:/-]*[\p{L}\p{M}\p{N}_]/u
const STARTS_WITH_HAN = /^\p{Script=Han}/u

/**
 * Whether a message mentions this name, with or without quotation marks. "@GitHub" doesn't mention Git. "@Google Drive"
 * doesn't mention Google if `otherNames` contains Google Drive.
 */
export function isNameMentioned(
  messageText: string,
  name: string,
  otherNames: readonly string[] = [],
): boolean {
  const longerNames = otherNames.filter(other => other !== name && other.startsWith(name))
  // Chinese has no spaces between words, so "@GitHub上" mentions GitHub. But if the name itself is Chinese, the
  // following characters may be the rest of a longer name.
  const endsAfterName = (rest: string) =>
    (!WORD_CONTINUES.test(rest) || (STARTS_WITH_HAN.test(rest) && /[\w.:/-]$/.test(name))) &&
    !longerNames.some(other => startsWithWords(rest, other.slice(name.length)))
  return (
    (!isSingleWordName(name) && messageText.includes(formatMention(name))) ||
    messageText.split(`@${name}`).slice(1).some(endsAfterName)
  )
}

/** Whether the text starts with these words, and not with a longer word. */
export function startsWithWords(text: string, words: string): boolean {
  const rest = text.slice(words.length)
  return text.startsWith(words) && (!WORD_CONTINUES.test(rest) || STARTS_WITH_HAN.test(rest))
}

/**
 * Returns the host that a browser would open. Browsers ignore a user name before "@" and leading zeros in the port, end
 * the host at a backslash, and decode "%2e".
 */
export function hostOf(url: string): string | undefined {
  const [, authority] = HOST_PATTERN.exec(url.trim().replace(/[\t\r\n]/g, '')) ?? []
  const host = authority?.split('@').at(-1) ?? ''
  const plain = host.replace(/%[2-7][\da-f]/gi, decodeURIComponent).replace(/:0+(?=\d)/, ':')
  return plain.toLowerCase() || undefined
}

const HOST_PATTERN = /^(?!data:|javascript:)(?:(?:https?|wss?):[\\/]*|[a-z][a-z\d+.-]*:\/\/)([^\\/?#]+)/i

/**
 * Formats a host for users. If it is too long, its beginning is cut off, because the end shows who owns it. If it
 * imitates a host in plain Latin letters, the imitating letters are replaced by their code points.
 */
export function formatHostForDisplay(host: string, maxLength = MAX_NAME_LENGTH): string {
  const visibleHost = imitatesAsciiText(host)
    ? host.replace(/[^\x20-\x7e]/gu, letter => `⟨${formatCodePoint(letter)}⟩`)
    : host
  const characters = [...markInvisibleCharactersInName(visibleHost)]
  return characters.length > maxLength ? `…${characters.slice(1 - maxLength).join('')}` : characters.join('')
}

/**
 * Maximum length of a host that fits on one line. If the screen cut off the end of a longer one, it could look like
 * another site.
 */
const MAX_SITE_LENGTH = 32

/** Undefined if the URL has no host. */
export function siteNameOfUrl(url: string): string | undefined {
  const host = hostOf(url)
  return host && formatHostForDisplay(host, MAX_SITE_LENGTH)
}

const BEFORE_PATH = /^[a-z]+:[\\/]*[^\\/?#]*/i
const MAX_PATH_LENGTH = 200

/** Formats a URL for users, as host and path. */
export function formatUrlForDisplay(url: string): string {
  const host = hostOf(url)
  const path = host ? url.trim().replace(BEFORE_PATH, '') : url
  const shortPath = path.length > MAX_PATH_LENGTH ? `${path.slice(0, MAX_PATH_LENGTH)}…` : path
  return host ? formatHostForDisplay(host) + shortPath : shortPath
}
