// Whether a link's words are themselves an address, and another one than it leads to.
import { onlyVisible } from '@/i18n/visibleText'
import { decodePercents } from '@/tarn/files/localPaths'

const LONGEST_READ = 500
/** With its scheme or who it belongs to, or a host by itself, in whatever letters it is written. */
const ADDRESS =
  /([a-z][a-z\d+.-]*:\/\/(?:[^\s/?#\\@]+@)?|[^\s/?#\\@]+@|www\.)?([\p{L}\p{N}_-]+(?:[.。．｡][\p{L}\p{N}_-]+)*)(?::\d+)?([/?#\\][^\s]*)?/giu
/** "Array.from" and "lamp.ts" are no hosts. */
const ENDS_AS_HOST =
  /[.。．｡](?:com|org|net|edu|gov|info|biz|dev|app|cloud|online|site|shop|xyz|example|io|ai|co|me|us|eu|uk|de|fr|cn|jp|ru|ch|nl|es|se)$/i

export function readsAsAnother(words: string, url: string): boolean {
  const said = onlyVisible(words.slice(0, LONGEST_READ))
  const target = partsOf(url)
  return [...said.matchAll(ADDRESS)].some(([, start, host = '', path = '']) => {
    if (!start && !ENDS_AS_HOST.test(host)) return false
    return plainHost(host) !== target.host || !target.path.startsWith(beginning(path))
  })
}

const plainHost = (host: string) => host.toLowerCase().replace(/^www\./, '')
/** Agents shorten what they show. */
const beginning = (path: string) => decodePercents(path).replace(/(?:…|\.\.\.|[/.,:;!?)\]])+$/, '')

function partsOf(url: string): { host: string; path: string } {
  const mail = /^mailto:[^@?]*@([^?]*)/i.exec(url)
  const [, authority = '', path = ''] = /^[a-z]+:\/\/([^/?#\\]*)(.*)$/is.exec(url) ?? []
  const host = (mail?.[1] ?? authority.split('@').at(-1) ?? '').replace(/:\d+$/, '')
  return { host: plainHost(host), path: decodePercents(path) }
}
