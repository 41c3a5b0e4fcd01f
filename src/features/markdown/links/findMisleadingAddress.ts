// Checks whether the text of a link looks like an address that differs from the link's target, as in
// `[bank.example](https://other.example)`.

import { removeInvisibleCharacters } from '@/i18n/invisibleCharacters'
import { imitatesAsciiText, replaceLookalikesWithAscii } from '@/i18n/lookalikeLetters'
import { hostOf } from '@/i18n/names'
import { decodeUriComponentIfValid } from '@/tarn/files/localPaths'

/** The text of a link and the text around it. */
export interface LinkWithSurroundingText {
  words: string
  before?: string
  after?: string
}

const MAX_CHECKED_LENGTH = 4000
/** Matches an address with a scheme, a user name or "www.", and also a host alone. */
const ADDRESS_PATTERN =
  /([a-z][a-z\d+.-]*:\/\/(?:[^\s/?#\\@]+@)?|[^\s/?#\\@]+@|www\.)?([\p{L}\p{M}\p{N}_-]+(?:\.[\p{L}\p{M}\p{N}_-]+)*)(?::\d+)?([/?#\\][^\s]*)?/giu
/**
 * Endings that identify a host, unlike those of "Array.from" and "lamp.ts". ".py" is missing because "build.py" is
 * usually a file.
 */
const TOP_LEVEL_DOMAIN = new RegExp(
  `\\.(?:${[
    'com|org|net|edu|gov|info|biz|dev|app|cloud|online|site|shop|xyz|example|io|ai|co|me|tv|bank|blog|news|wiki',
    'google|mil|tech|website|finance|money|travel|club|pro|swiss|asia|berlin|london|nyc|ae|eg|ke|ma|ng|qa|uy',
    'ar|au|be|bg|br|by|ca|ch|cl|cn|cz|de|dk|ee|es|eu|fi|fr|gg|gr|hk|hr|hu|ie|il|ir|it|jp|kr|kz|lt|lu|lv|ly|mx|my|nl',
    'no|nz|pe|ph|pk|pt|ro|ru|sa|se|sg|si|sk|th|tr|tw|ua|uk|us|vn|za|(?:com|co|net|org|gov|edu|ac|go|or|ne)\\.[a-z]{2}',
  ].join('|')})$`,
  'i',
)
/** Names from programming that end like a host. */
const TECHNOLOGY_NAME =
  /^(?:(?:asp|ado|vb|ml|json)\.net|(?:system|java|kotlin|scala)\.(?:io|net)|(?:console|logger|log)\.info)$/i
/** Subdomains that belong to the owner of the host, unlike the names of users or customers such as "login.wordpress.com". */
const OWN_SUBDOMAIN = /^(?:[a-z]{2}|docs?|developers?|learn|support|help|blog|news)$/
/** Text before the "@" of an address that users would mistake for the host, as in "https://bank.example+login@…". */
const DOMAIN_BEFORE_AT = /:\/\/.*@|\..*@/
/** Characters that can reverse all text after them, even far away. */
const DIRECTION_OVERRIDE = /[\u202a-\u202e]/
const DIRECTION_CONTROL = /[\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/
/** Spaces that are too narrow to separate two words visibly. */
const NARROW_SPACES = /[\u2004-\u200a\u202f\u205f]+/g
/**
 * A capital I after lower-case letters looks like an l, as in "paypaI.com" and "goIdman.com". In "LinkedIn.com" it
 * begins a new word.
 */
const CAPITAL_I_LIKE_L =
  /(?<=[a-z])I(?![\p{L}\p{M}])|(?<=[a-z])I(?=[aeiouy])|(?<=^[^A-Z]*[a-z])I(?=[b-z])(?!n)/gu
/** Letters of scripts that don't put spaces around an address: "详见github.com的说明". */
const UNSPACED_LETTER = '[\\u0e00-\\u0eff\\u3005-\\u9fff\\uac00-\\ud7af]'
const UNSPACED_NEXT_TO_LATIN = new RegExp(
  `${UNSPACED_LETTER}(?=[a-z\\d])|(?<=[a-z\\d])${UNSPACED_LETTER}`,
  'gi',
)

/** Returns the misleading text, or null if the link is honest. */
export function findMisleadingAddress(
  { words: linkText, before = '', after = '' }: LinkWithSurroundingText,
  url: string,
): string | null {
  // Treat very long texts as misleading. The user can't see their end, which may contain an address.
  if (linkText.length > MAX_CHECKED_LENGTH) return linkText
  const target = parseDestination(url)
  // The link and the text next to it look like one word unless a visible space separates them.
  const parts = [
    /[^\s。・•|]*$/.exec(before.slice(-MAX_CHECKED_LENGTH).replace(NARROW_SPACES, ''))?.[0] ?? '',
    linkText.replace(NARROW_SPACES, ''),
    /^[^\s。・•|]*/.exec(after.slice(0, MAX_CHECKED_LENGTH).replace(NARROW_SPACES, ''))?.[0] ?? '',
  ]
  const visibleParts = parts.map(removeInvisibleCharacters)
  const isReversed =
    DIRECTION_OVERRIDE.test(before + linkText) || parts.some(part => DIRECTION_CONTROL.test(part))
  if (isReversed && /[a-z]\.[a-z]|:\/\//i.test(replaceLookalikesWithAscii(visibleParts.join(''))))
    return parts.join('')

  const readings = [visibleParts, visibleParts.map(replaceLookalikesWithAscii)].map(
    ([left = '', link = '', right = '']) => {
      const fullText = (left + link + right).replace(UNSPACED_NEXT_TO_LATIN, ' ')
      return { fullText, start: left.length, end: left.length + link.length }
    },
  )
  const isLinkMisleading = readings.some(({ fullText, start, end }) =>
    containsOtherAddress(fullText.slice(start, end), 0, end - start, target),
  )
  if (isLinkMisleading) return linkText
  const isContextMisleading = readings.some(({ fullText, start, end }) =>
    containsOtherAddress(fullText, start, end, target),
  )
  return isContextMisleading ? visibleParts.join('') : null
}

/**
 * Whether the text between `start` and `end` is part of an address that differs from the target. Text after the link
 * isn't compared with the target's path.
 */
function containsOtherAddress(text: string, start: number, end: number, target: LinkDestination): boolean {
  return [...text.matchAll(ADDRESS_PATTERN)].some(
    ({ 0: address, 1: prefix = '', 2: host = '', 3: path = '', index }) => {
      const pathAt = index + address.length - path.length
      if (index >= end || index + address.length <= start) return false
      const isCertain = /:\/\/|^www\.$/i.test(prefix) || (prefix !== '' && target.isMail)
      // "react@18.2.0" and "logo@2x.png" aren't addresses, but users would read "github.com@login" as one.
      const hosts = [host, ...prefix.split(/[^\p{L}\p{M}\d.-]+/u)]
      if (!isCertain && !hosts.some(name => TOP_LEVEL_DOMAIN.test(name)) && !/^localhost:\d/i.test(address))
        return false
      if (!prefix && !path && TECHNOLOGY_NAME.test(host)) return false
      // "Traffic on github.com" is a good title for a file or chart.
      if (!isCertain && target.isLocal && /[\p{L}\p{N}]/u.test(text.replace(address, ''))) return false
      // "Lamp.app" may also be a file name. Accept it if the link leads to a file with that name.
      if (!prefix && target.host === '' && target.path.endsWith(replaceLookalikesWithAscii(host)))
        return false
      if (DOMAIN_BEFORE_AT.test(prefix) && !target.isMail) return true
      const shownHost = normalizeHost(host.replace(CAPITAL_I_LIKE_L, 'l'))
      if (!prefix && !path && isOwnSubdomain(target.host, shownHost)) return false
      const visiblePath = normalizeShortenedPath(path.slice(0, Math.max(0, end - pathAt)))
      return shownHost !== target.host || !target.path.startsWith(visiblePath)
    },
  )
}

/** Whether `host` is a subdomain that belongs to the owner of `parentHost`, such as "docs.python.org" to "python.org". */
const isOwnSubdomain = (host: string | null, parentHost: string) =>
  host?.endsWith(`.${parentHost}`) && OWN_SUBDOMAIN.test(host.slice(0, -parentHost.length - 1))

const normalizeHost = (host: string) =>
  replaceLookalikesWithAscii(host)
    .replace(/^www\./, '')
    .replace(/^(?:127\.0\.0\.1|0\.0\.0\.0)$/, 'localhost')
const normalizePath = (path: string) => replaceLookalikesWithAscii(decodeUriComponentIfValid(path))
/** Removes an ellipsis or punctuation at the end, because agents shorten the addresses that they display. */
const normalizeShortenedPath = (path: string) => normalizePath(path).replace(/(?:\.\.\.|[/.,:;!?)\]])+$/, '')

interface LinkDestination {
  /** Null if the host contains letters that only look like Latin ones. */
  host: string | null
  path: string
  isMail: boolean
  /** Whether the link opens a file or chart from the computer. */
  isLocal: boolean
}

function parseDestination(url: string): LinkDestination {
  const mail = /^mailto:[^@?]*@([^?]*)/i.exec(url)?.[1]
  const host = (mail ?? hostOf(url) ?? '').replace(/:\d+$/, '')
  const path = host ? url.replace(/^[a-z]+:[\\/]*[^\\/?#]*/i, '') : url
  return {
    host: imitatesAsciiText(host) ? null : normalizeHost(host),
    path: normalizePath(path),
    isMail: mail !== undefined,
    isLocal: host === '' && !/^(?:mailto|tel):/i.test(url),
  }
}
