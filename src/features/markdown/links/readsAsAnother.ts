// Whether a link's words are themselves an address, and another one than it leads to.
import { hostOf } from '@/i18n/names'
import { passesForPlain, plainLetters } from '@/i18n/plainLetters'
import { onlyVisible } from '@/i18n/visibleText'
import { decodePercents } from '@/tarn/files/localPaths'

/** A link as it stands in its paragraph. */
export interface LinkWords {
  words: string
  before?: string
  after?: string
}

const LONGEST_READ = 4000
/** With its scheme or who it belongs to, or a host by itself. */
const ADDRESS =
  /([a-z][a-z\d+.-]*:\/\/(?:[^\s/?#\\@]+@)?|[^\s/?#\\@]+@|www\.)?([\p{L}\p{M}\p{N}_-]+(?:\.[\p{L}\p{M}\p{N}_-]+)*)(?::\d+)?([/?#\\][^\s]*)?/giu
/** "Array.from" and "lamp.ts" are no hosts; nor is "build.py", though Paraguay ends so. */
const ENDS_AS_HOST = new RegExp(
  `\\.(?:${[
    'com|org|net|edu|gov|info|biz|dev|app|cloud|online|site|shop|xyz|example|io|ai|co|me|tv|bank|blog|news|wiki',
    'google|mil|tech|website|finance|money|travel|club|pro|swiss|asia|berlin|london|nyc|ae|eg|ke|ma|ng|qa|uy',
    'ar|au|be|bg|br|by|ca|ch|cl|cn|cz|de|dk|ee|es|eu|fi|fr|gg|gr|hk|hr|hu|ie|il|ir|it|jp|kr|kz|lt|lu|lv|ly|mx|my|nl',
    'no|nz|pe|ph|pk|pt|ro|ru|sa|se|sg|si|sk|th|tr|tw|ua|uk|us|vn|za|(?:com|co|net|org|gov|edu|ac|go|or|ne)\\.[a-z]{2}',
  ].join('|')})$`,
  'i',
)
/** What belongs to somebody else in front of the host: "https://bank.example+login@…". */
const NAMES_ANOTHER = /:\/\/.*@|\..*@/
/** These turn all that follows, however far away. */
const TURNS_ALL = /[\u202a-\u202e]/
const TURNS = /[\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/
/** Too narrow to part two words. */
const NARROW = /[\u2004-\u200a\u202f\u205f]+/g
/** Among small letters a capital I reads as an l: "paypaI.com", "goIdman.com". It begins a word in "LinkedIn.com". */
const READS_AS_L = /(?<=[a-z])I(?![\p{L}\p{M}])|(?<=[a-z])I(?=[aeiouy])|(?<=^[^A-Z]*[a-z])I(?=[b-z])(?!n)/gu
/** Of scripts that leave no blank beside an address: "详见github.com的说明". */
const LETTER = '[\\u0e00-\\u0eff\\u3005-\\u9fff\\uac00-\\ud7af]'
const BESIDE_LATIN = new RegExp(`${LETTER}(?=[a-z\\d])|(?<=[a-z\\d])${LETTER}`, 'gi')

/** What it reads as then, else null. */
export function readsAsAnother({ words, before = '', after = '' }: LinkWords, url: string): string | null {
  // Nobody sees its end, where the address would stand.
  if (words.length > LONGEST_READ) return words
  const target = partsOf(url)
  // Neighbours read as one with nothing between them that is as wide as a blank.
  const parts = [
    /[^\s。・•|]*$/.exec(before.slice(-LONGEST_READ).replace(NARROW, ''))?.[0] ?? '',
    words.replace(NARROW, ''),
    /^[^\s。・•|]*/.exec(after.slice(0, LONGEST_READ).replace(NARROW, ''))?.[0] ?? '',
  ]
  const seen = parts.map(onlyVisible)
  const isTurned = TURNS_ALL.test(before + words) || parts.some(part => TURNS.test(part))
  if (isTurned && /[a-z]\.[a-z]|:\/\//i.test(plainLetters(seen.join('')))) return parts.join('')

  const readings = [seen, seen.map(plainLetters)].map(([left = '', own = '', right = '']) => {
    const whole = (left + own + right).replace(BESIDE_LATIN, ' ')
    return { whole, start: left.length, end: left.length + own.length }
  })
  const isOwn = readings.some(({ whole, start, end }) =>
    namesAnother(whole.slice(start, end), 0, end - start, target),
  )
  if (isOwn) return words
  const isPart = readings.some(({ whole, start, end }) => namesAnother(whole, start, end, target))
  return isPart ? seen.join('') : null
}

/** Some address of which a part stands between `start` and `end`. What follows a link is none of its path. */
function namesAnother(text: string, start: number, end: number, target: Target): boolean {
  return [...text.matchAll(ADDRESS)].some(
    ({ 0: whole, 1: opening = '', 2: host = '', 3: path = '', index }) => {
      const pathAt = index + whole.length - path.length
      if (index >= end || index + whole.length <= start) return false
      if (!opening && !ENDS_AS_HOST.test(host) && !/^localhost:\d/i.test(whole)) return false
      // "Lamp.app" is a file, too.
      if (!opening && target.host === '' && target.path.endsWith(plainLetters(host))) return false
      if (NAMES_ANOTHER.test(opening) && !target.isMail) return true
      const ownPath = beginning(path.slice(0, Math.max(0, end - pathAt)))
      return plainHost(host.replace(READS_AS_L, 'l')) !== target.host || !target.path.startsWith(ownPath)
    },
  )
}

const plainHost = (host: string) =>
  plainLetters(host)
    .replace(/^www\./, '')
    .replace(/^(?:127\.0\.0\.1|0\.0\.0\.0)$/, 'localhost')
const plainPath = (path: string) => plainLetters(decodePercents(path))
/** Agents shorten what they show. */
const beginning = (path: string) => plainPath(path).replace(/(?:\.\.\.|[/.,:;!?)\]])+$/, '')

interface Target {
  /** Null for one that only looks like another. */
  host: string | null
  path: string
  isMail: boolean
}

function partsOf(url: string): Target {
  const mail = /^mailto:[^@?]*@([^?]*)/i.exec(url)?.[1]
  const host = (mail ?? hostOf(url) ?? '').replace(/:\d+$/, '')
  const path = host ? url.replace(/^[a-z]+:[\\/]*[^\\/?#]*/i, '') : url
  return {
    host: passesForPlain(host) ? null : plainHost(host),
    path: plainPath(path),
    isMail: mail !== undefined,
  }
}
