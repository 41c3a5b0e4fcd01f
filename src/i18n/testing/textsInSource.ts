// Finds all English texts that the source code passes to the translation.
//
// This uses the type checker. `t` expects a `TextKey`, and so does everything that passes its text on to `t`, such as
// tables of labels, props and parameters. A text is found if it is written where a `TextKey` is expected, or if its
// exact words are part of a type (`as const`). If no type contains the words, the code is reported as well: either a
// table lacks the type `TextKey`, or the text is data and needs `tMaybe`.
import {
  type Expression,
  isBinaryExpression,
  isStringLiteralLikeNode,
  isTypeNode,
  type Node,
  type SourceFile,
  SyntaxKind,
} from 'typescript/ast'
import { API, type Type, TypeFlags } from 'typescript/sync'

export interface FoundText {
  /** The text, or the code that provides it if the text is unknown. */
  text: string
  file: string
  line: number
}

/** Expressions that can provide a text from elsewhere. All others consist of parts that are checked separately. */
const TEXT_PROVIDERS = new Set([
  SyntaxKind.Identifier,
  SyntaxKind.PropertyAccessExpression,
  SyntaxKind.ElementAccessExpression,
  SyntaxKind.CallExpression,
  SyntaxKind.NewExpression,
  SyntaxKind.TemplateExpression,
  SyntaxKind.BinaryExpression,
  SyntaxKind.AwaitExpression,
])
const LOOKS_INTO = new Set([
  SyntaxKind.PropertyAccessExpression,
  SyntaxKind.ElementAccessExpression,
  SyntaxKind.CallExpression,
  SyntaxKind.NewExpression,
])
const NOTHING: ReadonlyMap<string, Type> = new Map()
const NO_VALUES = new Set([SyntaxKind.ImportDeclaration, SyntaxKind.ExportDeclaration])

export function findTextsInSource(root: string, isIncluded: (file: string) => boolean) {
  using api = new API({ cwd: root })
  using snapshot = api.createSnapshot({ openProjects: [`${root}/tsconfig.json`] })
  const [project] = snapshot.getProjects()
  if (!project) throw new Error(`${root} has no TypeScript project.`)
  const { program, checker } = project
  const keys: FoundText[] = []
  const unknown: FoundText[] = []
  const expecting = new Map<number, boolean>()

  const isKey = (type: Type) => type.isIntersectionType() && type.getProperty('__saidByTheApp') !== undefined

  const contentsOf = new Map<number, ReadonlyMap<string, Type>>()

  /**
   * The types of everything that a value contains, by name: the fields of the app's own objects, and the items of lists
   * and maps.
   */
  function contents(type: Type): ReadonlyMap<string, Type> {
    if (!type.isObjectType()) return NOTHING
    const cached = contentsOf.get(type.id)
    if (cached) return cached
    const typeArguments = type.isTypeReference() ? checker.getTypeArguments(type) : []
    const named = new Map(typeArguments.map((argument, index) => [`<${index}>`, argument]))
    if (type.isMappedType()) named.set('[]', type.getTemplateType())
    const index = type.getStringIndexType()
    if (index) named.set('[]', index)
    const fields = type
      .getProperties()
      .filter(field => !field.valueDeclaration?.path.includes('/node_modules/'))
    const types = fields.length ? checker.getTypeOfSymbol(fields) : []
    for (const [at, fieldType] of types.entries()) named.set(fields[at]!.name, fieldType)
    contentsOf.set(type.id, named)
    return named
  }

  /** Whether a value of this type must contain a `TextKey` anywhere. */
  function expectsKey(type: Type): boolean {
    const cached = expecting.get(type.id)
    if (cached !== undefined) return cached
    const seen = new Map([[type.id, type]])
    for (const next of seen.values())
      for (const member of unionMembers(next)) {
        const parts = isKey(member) ? [] : [...contents(member).values()]
        if (isKey(member) || parts.some(part => expecting.get(part.id))) {
          expecting.set(type.id, true)
          return true
        }
        for (const part of parts) if (expecting.get(part.id) === undefined) seen.set(part.id, part)
      }
    for (const id of seen.keys()) expecting.set(id, false)
    return false
  }

  /** Compares the type of an expression with the expected type, including all nested fields. */
  function compareTypes(
    actual: Type,
    expected: Type,
    node: Node,
    file: SourceFile,
    seen = new Set<string>(),
  ): void {
    const pair = `${actual.id} ${expected.id}`
    if (actual.id === expected.id || seen.has(pair) || !expectsKey(expected)) return
    seen.add(pair)
    const slots = unionMembers(expected)
    const takesData = slots.some(slot => slot.flags & TypeFlags.String)
    for (const member of unionMembers(actual)) {
      if (slots.some(slot => slot.id === member.id)) continue
      if (slots.some(isKey)) {
        if (member.isStringLiteralType()) add(keys, member.value, node, file)
        else if (member.flags & TypeFlags.StringLike && !isKey(member) && !takesData)
          add(unknown, node.getText(file), node, file)
        continue
      }
      const parts = contents(member)
      for (const slot of slots)
        for (const [name, type] of contents(slot)) {
          const part = parts.get(name)
          // A list can receive every item of a tuple, and a record with any keys can receive every field.
          const isOpen = name === '[]' || (member.isTupleType() && !slot.isTupleType())
          for (const next of isOpen ? parts.values() : part ? [part] : [])
            compareTypes(next, type, node, file, seen)
        }
    }
  }

  function readFile(file: SourceFile): void {
    const nodes: Expression[] = []
    const collect = (node: Node): void => {
      if (isTypeNode(node) || NO_VALUES.has(node.kind)) return
      if (isStringLiteralLikeNode(node) ? !isName(node) : providesText(node)) nodes.push(node as Expression)
      node.forEachChild(collect)
    }
    collect(file)
    // Query all types of a file together. Separate queries would take three times as long.
    const expected = api.batch(...nodes.map(node => checker.getContextualType.gen(node)))
    nodes.forEach((node, index) => {
      const type = expected[index]
      if (!type) return
      if (isStringLiteralLikeNode(node)) {
        if (unionMembers(type).some(isKey)) add(keys, node.text, node, file)
      } else if (expectsKey(type)) compareTypes(checker.getTypeAtLocation(node), type, node, file)
    })
  }

  for (const name of program.getSourceFileNames().filter(isIncluded)) {
    const file = program.getSourceFile(name)
    if (file) readFile(file)
  }
  return { keys, unknown }

  function add(list: FoundText[], text: string, node: Node, file: SourceFile): void {
    const line = file.getLineAndCharacterOfPosition(node.getStart(file)).line + 1
    list.push({ text, file: file.fileName.slice(root.length + 1), line })
  }
}

/** Whether the node is the name of a field, which may be in quotation marks. */
const isName = (node: Node): boolean => 'name' in node.parent && node.parent.name === node

/** Excludes names, and expressions that are only called or whose fields are accessed. */
function providesText(node: Node): node is Expression {
  const { parent } = node
  if (!TEXT_PROVIDERS.has(node.kind)) return false
  if (isBinaryExpression(node)) return node.operatorToken.kind === SyntaxKind.PlusToken
  if (isName(node)) return parent.kind === SyntaxKind.ShorthandPropertyAssignment
  return !(LOOKS_INTO.has(parent.kind) && 'expression' in parent && parent.expression === node)
}

const unionMembers = (type: Type): readonly Type[] => (type.isUnionType() ? type.getTypes() : [type])
