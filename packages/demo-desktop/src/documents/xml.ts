// Reads XML as office programs write it: well formed, and without a custom document type.

export class XmlElement {
  readonly name: string
  readonly attributes: Readonly<Record<string, string>>
  readonly children: (XmlElement | string)[] = []

  constructor(name: string, attributes: Record<string, string>) {
    this.name = name
    this.attributes = attributes
  }

  /** Returns direct children only. */
  childrenNamed(name: string): XmlElement[] {
    return this.children.filter(
      (each): each is XmlElement => each instanceof XmlElement && each.name === name,
    )
  }

  /** Follows a path of element names, from parent to child. Takes the first child if several have the same name. */
  findChildByPath(...path: string[]): XmlElement | undefined {
    const [name, ...rest] = path
    if (name === undefined) return this
    return this.childrenNamed(name)[0]?.findChildByPath(...rest)
  }

  /** Returns matches at any depth, in document order. */
  *descendantsNamed(name: string): Generator<XmlElement> {
    for (const child of this.children) {
      if (typeof child === 'string') continue
      if (child.name === name) yield child
      else yield* child.descendantsNamed(name)
    }
  }

  get text(): string {
    return this.children.map(child => (typeof child === 'string' ? child : child.text)).join('')
  }
}

/**
 * Matches a start tag. The pattern stops at the next "<", so that damaged markup is detected quickly even in a large
 * file.
 */
const START_TAG = /<([^\s<>/="']+)((?:\s+[^\s<>/="']+\s*=\s*(?:"[^"<]*"|'[^'<]*'))*)\s*(\/?)>/y
/** Start and end of all other markup, such as comments and end tags. */
const OTHER_MARKUP = [
  ['<![CDATA[', ']]>'],
  ['<!--', '-->'],
  ['<!', '>'],
  ['<?', '?>'],
  ['</', '>'],
] as const
/** Limits for the number of elements and their nesting, because a small file can unpack to a huge document. */
const MAX_ELEMENTS = 1_000_000
const MAX_DEPTH = 500
const ATTRIBUTE_PATTERN = /([^\s<>/="']+)\s*=\s*(?:"([^"]*)"|'([^']*)')/g

/**
 * Returns an element without a name, whose child is the root element of the text. Throws if the text is damaged or too
 * large.
 */
export function parseXml(text: string): XmlElement {
  const root = new XmlElement('', {})
  const openElements = [root]
  let elementCount = 0
  for (let at = 0; at < text.length; ) {
    const parent = openElements.at(-1) ?? root
    if (text[at] !== '<') {
      const end = text.indexOf('<', at)
      const plain = text.slice(at, end < 0 ? undefined : end)
      parent.children.push(decodeEntities(plain))
      at += plain.length
      continue
    }
    const markup = OTHER_MARKUP.find(([start]) => text.startsWith(start, at))
    if (markup) {
      const [start, endMark] = markup
      const end = text.indexOf(endMark, at + start.length)
      if (end < 0) throw new Error('The file is damaged.')
      if (start === '<![CDATA[') parent.children.push(text.slice(at + start.length, end))
      if (start === '</' && openElements.length > 1) openElements.pop()
      at = end + endMark.length
      continue
    }
    START_TAG.lastIndex = at
    const [token = '', name = '', attributes = '', selfClosingSlash] = START_TAG.exec(text) ?? []
    if (!token) throw new Error('The file is damaged.')
    if (++elementCount > MAX_ELEMENTS || openElements.length > MAX_DEPTH)
      throw new Error('The document is too large.')
    const element = new XmlElement(name, parseAttributes(attributes))
    parent.children.push(element)
    if (!selfClosingSlash) openElements.push(element)
    at += token.length
  }
  return root
}

const parseAttributes = (text: string) =>
  Object.fromEntries(
    [...text.matchAll(ATTRIBUTE_PATTERN)].map(([, key = '', double, single]) => [
      key,
      decodeEntities(double ?? single ?? ''),
    ]),
  )

const ENTITIES: Readonly<Record<string, string>> = { lt: '<', gt: '>', amp: '&', quot: '"', apos: "'" }

function decodeEntities(text: string): string {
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
