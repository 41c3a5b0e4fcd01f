// Reads XML as office programs write it: well formed, without a document type of its own.

export class Element {
  readonly name: string
  readonly attributes: Readonly<Record<string, string>>
  readonly children: (Element | string)[] = []

  constructor(name: string, attributes: Record<string, string>) {
    this.name = name
    this.attributes = attributes
  }

  /** Directly below this one. */
  all(name: string): Element[] {
    return this.children.filter((each): each is Element => each instanceof Element && each.name === name)
  }

  first(...way: string[]): Element | undefined {
    const [name, ...rest] = way
    if (name === undefined) return this
    return this.all(name)[0]?.first(...rest)
  }

  /** At any depth, in order. */
  *every(name: string): Generator<Element> {
    for (const child of this.children) {
      if (typeof child === 'string') continue
      if (child.name === name) yield child
      else yield* child.every(name)
    }
  }

  get text(): string {
    return this.children.map(child => (typeof child === 'string' ? child : child.text)).join('')
  }
}

/** An element's own text: nothing in it runs over the next "<", so that what is damaged is found at once. */
const START = /<([^\s<>/="']+)((?:\s+[^\s<>/="']+\s*=\s*(?:"[^"<]*"|'[^'<]*'))*)\s*(\/?)>/y
/** What else begins with "<", and how it ends. */
const OTHERS = [
  ['<![CDATA[', ']]>'],
  ['<!--', '-->'],
  ['<!', '>'],
  ['<?', '?>'],
  ['</', '>'],
] as const
/** Small files may unpack to far more than a document has. */
const MOST_ELEMENTS = 1_000_000
const DEEPEST = 500
const ATTRIBUTE = /([^\s<>/="']+)\s*=\s*(?:"([^"]*)"|'([^']*)')/g

/** Throws when the text is damaged or endless. */
export function readXml(text: string): Element {
  const root = new Element('', {})
  const open = [root]
  let elements = 0
  for (let at = 0; at < text.length; ) {
    const parent = open.at(-1) ?? root
    if (text[at] !== '<') {
      const end = text.indexOf('<', at)
      const plain = text.slice(at, end < 0 ? undefined : end)
      parent.children.push(decoded(plain))
      at += plain.length
      continue
    }
    const other = OTHERS.find(([start]) => text.startsWith(start, at))
    if (other) {
      const [start, close] = other
      const end = text.indexOf(close, at + start.length)
      if (end < 0) throw new Error('The file is damaged.')
      if (start === '<![CDATA[') parent.children.push(text.slice(at + start.length, end))
      if (start === '</' && open.length > 1) open.pop()
      at = end + close.length
      continue
    }
    START.lastIndex = at
    const [token = '', name = '', attributes = '', closed] = START.exec(text) ?? []
    if (!token) throw new Error('The file is damaged.')
    if (++elements > MOST_ELEMENTS || open.length > DEEPEST) throw new Error('The document is too large.')
    const element = new Element(name, attributesIn(attributes))
    parent.children.push(element)
    if (!closed) open.push(element)
    at += token.length
  }
  return root
}

const attributesIn = (text: string) =>
  Object.fromEntries(
    [...text.matchAll(ATTRIBUTE)].map(([, key = '', double, single]) => [
      key,
      decoded(double ?? single ?? ''),
    ]),
  )

const ENTITIES: Readonly<Record<string, string>> = { lt: '<', gt: '>', amp: '&', quot: '"', apos: "'" }

function decoded(text: string): string {
  if (!text.includes('&')) return text
  return text.replace(
    /&(?:#x([\da-f]{1,6})|#(\d{1,7})|(lt|gt|amp|quot|apos));/gi,
    (all, hex, digits, name) => {
      if (name) return ENTITIES[name.toLowerCase()] ?? all
      const code = hex ? Number.parseInt(hex, 16) : Number(digits)
      return code <= 0x10ffff ? String.fromCodePoint(code) : all
    },
  )
}
