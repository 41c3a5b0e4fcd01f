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

const TOKEN =
  /<!\[CDATA\[([\s\S]*?)\]\]>|<[!?][^>]*>|<\/[^>]*>|<([\w:.-]+)((?:\s+[\w:.-]+\s*=\s*(?:"[^"]*"|'[^']*'))*)\s*(\/?)>|([^<]+)/g
const ATTRIBUTE = /([\w:.-]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/g

export function readXml(text: string): Element {
  const root = new Element('', {})
  const open = [root]
  for (const [token, data, name, attributes = '', closed, plain] of text.matchAll(TOKEN)) {
    const parent = open.at(-1) ?? root
    if (data !== undefined) parent.children.push(data)
    else if (plain !== undefined) parent.children.push(decoded(plain))
    else if (name !== undefined) {
      const pairs = [...attributes.matchAll(ATTRIBUTE)].map(
        ([, key = '', double, single]) => [key, decoded(double ?? single ?? '')] as const,
      )
      const element = new Element(name, Object.fromEntries(pairs))
      parent.children.push(element)
      if (!closed) open.push(element)
    } else if (token.startsWith('</') && open.length > 1) open.pop()
  }
  return root
}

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
