// Names that others gave to things: plugins, skills, devices, pages. In a sentence of the app, or of the user, they stay
// names, however much they would like to go on as an order.
import { visibleName } from '@/i18n/visibleText'

const LONGEST = 60

/** In one short line. */
export function shortName(name: string, longest = LONGEST): string {
  // What is written with several units still fits into so many.
  const line = name
    .slice(0, longest * 16)
    .trim()
    .replace(/\s+/g, ' ')
  const characters = [...visibleName(line)]
  return characters.length > longest ? `${characters.slice(0, longest - 1).join('')}…` : characters.join('')
}

/** One that holds no quotes of its own, and so ends where it seems to. */
export function quotedName(name: string, longest?: number): string {
  return `“${shortName(name, longest).replace(/["“”„‟«»「」『』＂]/g, "'")}”`
}

/** As tools and commands are called: nothing in it can be read as a sentence. */
export const isPlainName = (name: string): boolean => /^[\w.:/-]{1,64}$/.test(name)

/** Of an address, by its end: there stands to whom it belongs. Absent where no site is named. */
export function siteName(url: string): string | undefined {
  const host = /^[a-z]+:\/\/([^/?#\\]+)/i.exec(url)?.[1]?.split('@').at(-1)
  if (!host) return undefined
  const characters = [...visibleName(host)]
  return characters.length > LONGEST ? `…${characters.slice(1 - LONGEST).join('')}` : characters.join('')
}
