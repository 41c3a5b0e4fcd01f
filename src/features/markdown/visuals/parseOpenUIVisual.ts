// Parses visuals that are written as lines of calls: "name = Component(arguments)". Later lines can use the names of
// earlier ones.
import { createVisualTextNode, INLINE_VISUAL_TEXT_SIZES, type VisualNode } from './inlineVisualNode'

type NamedNodes = Map<string, VisualNode>

/** Maximum nesting of calls. Deeper calls are shown as text. */
const MAX_CALL_DEPTH = 24

/**
 * Lines are read from top to bottom, and a name stands for the latest line before its use that
 * defined it. A name that is used too early is shown as text. Calls can't span lines, because each
 * line is parsed on its own.
 */
export function parseOpenUIVisual(source: string): VisualNode | null {
  const nodesByName: NamedNodes = new Map()
  const nodes: VisualNode[] = []
  for (const line of source.split(/\r?\n/)) {
    const node = parseOpenUILine(line, nodesByName)
    if (node) nodes.push(node)
  }
  // A line named "root" contains the complete visual. Without it, the results of all lines are shown.
  return nodesByName.get('root') ?? combineNodes(nodes, 10)
}

/**
 * No nodes give null, and a single node is returned without a column around it.
 */
function combineNodes(nodes: VisualNode[], gap: number): VisualNode | null {
  return nodes.length > 1 ? { kind: 'column', gap, children: nodes } : (nodes[0] ?? null)
}

/**
 * The name before "=" is optional and may contain hyphens, but a component name may not. The match
 * includes the opening bracket, so its length tells where the arguments begin.
 */
const CALL = /^(?:([A-Za-z_][\w-]*)\s*=\s*)?([A-Za-z_]\w*)\(/

/** Parses a line, and stores the resulting node under the line's name. */
export function parseOpenUILine(sourceLine: string, nodesByName: NamedNodes): VisualNode | null {
  const line = sourceLine.trim()
  if (line === '' || line.startsWith('//') || line.startsWith('#')) return null
  const [name, node] = readCall(line, nodesByName, 0)
  // A line without a node defines nothing. After "a = Text('')", the call "Column([a])" therefore
  // shows the letter a.
  if (name && node) nodesByName.set(name, node)
  return node
}

function readCall(
  line: string,
  nodesByName: NamedNodes,
  depth: number,
): [name: string | undefined, node: VisualNode | null] {
  const call = line.endsWith(';') ? line.slice(0, -1).trimEnd() : line
  const start = CALL.exec(call)
  // Whatever is no complete call is shown as the text it was written as, and its name stays
  // undefined. "a = Text('x') // note" ends without a bracket, so the whole line appears.
  if (!start || !call.endsWith(')') || depth > MAX_CALL_DEPTH)
    return [undefined, createVisualTextNode(unquote(line))]
  const [opening, name, component = ''] = start
  const args = parseTopLevelArgs(call.slice(opening.length, -1))
  // The reader passes the raised depth to the calls among the arguments, which is what makes the
  // limit above take effect.
  return [name, buildNode(component, args, new ArgumentReader(nodesByName, depth + 1))]
}

function buildNode(
  component: string,
  args: readonly string[],
  argumentReader: ArgumentReader,
): VisualNode | null {
  // `third` has no default, so that a missing detail can be told from an empty one.
  const [first = '', second = '', third] = args
  switch (component) {
    case 'Column':
    case 'Stack':
    case 'VStack':
      return { kind: 'column', gap: 10, children: argumentReader.parseList(first) }
    case 'Row':
    case 'HStack':
      return { kind: 'row', gap: 10, children: argumentReader.parseList(first) }
    case 'Card': {
      // Both "Card([a, b])" and "Card(a, b)" hold two children, while the other containers read
      // children from their first argument only.
      const listed = args.length === 1 && first.startsWith('[')
      return {
        kind: 'card',
        gap: 10,
        children: listed ? argumentReader.parseList(first) : argumentReader.toNodes(args),
      }
    }
    case 'Grid':
      // A count of 0 or one that is no number becomes 2, and a negative one becomes 1. A quoted
      // '3' is no number either, so it gives 2.
      return {
        kind: 'grid',
        columns: Math.max(1, Number(second) || 2),
        gap: 10,
        children: argumentReader.parseList(first),
      }
    case 'Text':
    case 'TextContent': {
      // An unknown size is undefined here, which selects the default size of
      // `createVisualTextNode`.
      const size = INLINE_VISUAL_TEXT_SIZES.find(known => known === unquote(second))
      return createVisualTextNode(unquote(first), size)
    }
    case 'Heading':
    case 'Title':
      return createVisualTextNode(unquote(first), 'title')
    case 'Stat':
    case 'Metric':
    case 'StatCard': {
      const label = unquote(first)
      const value = unquote(second)
      const detail = third === undefined ? null : unquote(third)
      return label && value ? { kind: 'stat', label, value, detail, color: 'accent' } : null
    }
    case 'Progress':
    case 'Gauge': {
      const label = unquote(first)
      // The argument is not unquoted, so '40' in quotes is no number and the whole node is
      // dropped.
      const value = parseNumber(second)
      if (!label || value === null) return null
      const givenMax = parseNumber(third ?? '')
      const max = givenMax !== null && givenMax > 0 ? givenMax : 100
      return component === 'Progress'
        ? { kind: 'progress', label, value, max, color: 'accent' }
        : { kind: 'gauge', label, value, min: 0, max, color: 'accent' }
    }
    default:
      // An unknown component gives way to its arguments: "Chart(1, [2, 3])" becomes a column of
      // three texts, and "Button('Save')" just the text.
      return combineNodes(
        args.flatMap(arg =>
          arg.startsWith('[') ? argumentReader.parseList(arg) : argumentReader.toNodes([arg]),
        ),
        8,
      )
  }
}

/** Converts arguments to nodes. An argument is the name of an earlier line, a call, or text. */
class ArgumentReader {
  private readonly nodesByName: NamedNodes
  private readonly depth: number

  constructor(nodesByName: NamedNodes, depth: number) {
    this.nodesByName = nodesByName
    this.depth = depth
  }

  parseList(arg: string): VisualNode[] {
    const listed = arg.startsWith('[') && arg.endsWith(']')
    return this.toNodes(parseTopLevelArgs(listed ? arg.slice(1, -1) : arg))
  }

  toNodes(items: readonly string[]): VisualNode[] {
    return items.flatMap(item => this.toNode(item) ?? [])
  }

  private toNode(item: string): VisualNode | null {
    const named = this.nodesByName.get(item)
    // The node is shared, not copied, so lines that use each other twice stay cheap here. They
    // only grow when the tree is walked, and the sanitizer limits that.
    if (named) return named
    return /^[A-Za-z_]\w*\(/.test(item)
      ? readCall(item, this.nodesByName, this.depth)[1]
      : createVisualTextNode(unquote(item))
  }
}

function parseNumber(text: string): number | null {
  // `Number('')` would be 0, so an empty argument has to be ruled out first. Infinity is refused
  // as well.
  const value = text === '' ? Number.NaN : Number(text)
  return Number.isFinite(value) ? value : null
}

/** Removes the quotes around a text. Text without quotes is valid, too. */
function unquote(quotedText: string): string {
  const text = quotedText.trim()
  const quote = text.charAt(0)
  // The length check keeps a lone quote character from being taken for both the opening and the
  // closing one.
  if (text.length < 2 || !text.endsWith(quote) || (quote !== '"' && quote !== "'")) return text
  return text.slice(1, -1).replace(/\\(["'\\])/g, '$1')
}

/** Splits at the commas that are outside of quotes and brackets. */
export function parseTopLevelArgs(text: string): string[] {
  const args: string[] = []
  let start = 0
  let depth = 0
  let quote = ''
  for (let at = 0; at < text.length; at++) {
    const char = text.charAt(at)
    if (quote !== '') {
      // Skips the escaped character, so that \' doesn't end the quoted text.
      if (char === '\\') at++
      else if (char === quote) quote = ''
    } else if (char === '"' || char === "'") quote = char
    else if (char === '(' || char === '[' || char === '{') depth++
    else if (char === ')' || char === ']' || char === '}') depth = Math.max(0, depth - 1)
    else if (char === ',' && depth === 0) {
      args.push(text.slice(start, at))
      start = at + 1
    }
  }
  // The last argument has no comma after it. Blank arguments are then removed, so "a,,b" gives two
  // arguments and b moves to second place.
  args.push(text.slice(start))
  return args.map(arg => arg.trim()).filter(arg => arg !== '')
}
