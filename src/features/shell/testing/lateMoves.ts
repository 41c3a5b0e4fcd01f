// Finds all code that navigates after waiting without `guardNavigation`: after an `await`, in callbacks of `then` or of
// a timer, and in callbacks that such code calls, however often they are passed on.
//
// Uses the type checker to find out what a call runs: a function of the app, or the type of a callback, which stands
// for all functions passed as that type. For functions from `useMemo`, this only works if their type is declared.
import {
  type CallExpression,
  type Expression,
  isAwaitExpression,
  isBinaryExpression,
  isCallExpression,
  isFunctionLike,
  isIdentifier,
  isMethodDeclaration,
  isPropertyAccessExpression,
  isShorthandPropertyAssignment,
  type MethodDeclaration,
  type Node,
  type ShorthandPropertyAssignment,
  type SourceFile,
  SyntaxKind,
} from 'typescript/ast'
import { API, type Signature, SignatureKind, type Type } from 'typescript/sync'

const NAVIGATION_METHODS = new Set([
  'push',
  'replace',
  'back',
  'goBack',
  'navigate',
  'dismiss',
  'dismissAll',
  'dismissTo',
])
const DEFERRING_FUNCTIONS = new Set([
  'then',
  'catch',
  'finally',
  'setTimeout',
  'setInterval',
  'requestAnimationFrame',
])
/** Waiting for the user's answer is fine: the user is still there and has just pressed a button. */
const DIALOG_FUNCTIONS = new Set(['ask', 'promptText', 'confirmDiscard', 'resolveConflicts'])
const GUARD_FILE = '/ui/navigation/navigateIfStillOnPage.ts'
const GUARD_FUNCTIONS = new Set(['guardNavigation', 'trackStillHere'])

/** Syntax that can be a function value, and syntax that passes such a value on. */
const FUNCTION_VALUE_KINDS = new Set([
  SyntaxKind.ArrowFunction,
  SyntaxKind.FunctionExpression,
  SyntaxKind.Identifier,
  SyntaxKind.PropertyAccessExpression,
])
const PASSING_KINDS = new Set([
  SyntaxKind.CallExpression,
  SyntaxKind.JsxExpression,
  SyntaxKind.PropertyAssignment,
  SyntaxKind.ConditionalExpression,
])
const LOGICAL_OPERATORS = new Set([
  SyntaxKind.AmpersandAmpersandToken,
  SyntaxKind.BarBarToken,
  SyntaxKind.QuestionQuestionToken,
])
const BRANCH_KINDS = new Set([SyntaxKind.CaseBlock, SyntaxKind.IfStatement, SyntaxKind.ConditionalExpression])

interface Call {
  node: CallExpression
  /** A function, or the type of a callback. */
  target: Node | undefined
  isNavigation: boolean
  /** A function returned by `guardNavigation`. Passing navigation code to it is fine. */
  isGuarded: boolean
}

interface PassedFunction {
  node: Node
  value: Node
  /** Type of the callback that the receiver expects. Undefined if the type isn't declared in the app. */
  as: Node | undefined
}

export function findLateNavigations(root: string, shouldRead: (file: string) => boolean): string[] {
  using api = new API({ cwd: root })
  using snapshot = api.createSnapshot({ openProjects: [`${root}/tsconfig.json`] })
  const [project] = snapshot.getProjects()
  if (!project) throw new Error(`${root} has no TypeScript project.`)
  const { program, checker } = project

  const calls = new Map<Node, Call>()
  const passedFunctions: PassedFunction[] = []
  const declared = ({ declaration }: Partial<Signature> = {}) =>
    declaration?.path.startsWith(`${root}/src/`) ? declaration.resolve() : undefined

  for (const name of program.getSourceFileNames().filter(shouldRead)) {
    const file = program.getSourceFile(name)
    if (file) readSource(file)
  }

  // ---- Collect calls and passed functions. Queries the checker once per file, because single queries would take many
  // times as long.

  function readSource(file: SourceFile): void {
    const called: CallExpression[] = []
    const passedNodes: Node[] = []
    const collect = (node: Node): void => {
      if (isCallExpression(node)) called.push(node)
      if (isPassedOn(node)) passedNodes.push(node)
      node.forEachChild(collect)
    }
    collect(file)
    const signatures = api.batch(...called.map(node => checker.getResolvedSignature.gen(node)))
    called.forEach((node, at) => {
      const path = signatures[at]?.declaration?.path ?? ''
      const isInGuardFile = path.endsWith(GUARD_FILE)
      const isRouterCall = NAVIGATION_METHODS.has(nameOf(node)) && path.includes('/expo-router/')
      // Calling `guardNavigation` after the wait would check for the wrong page.
      const isLateGuard = isInGuardFile && GUARD_FUNCTIONS.has(nameOf(node))
      calls.set(node, {
        node,
        target: declared(signatures[at]),
        isNavigation: isRouterCall || isLateGuard,
        isGuarded: isInGuardFile && !isLateGuard,
      })
    })

    const expected = api.batch(
      ...passedNodes.map(node =>
        checker.getContextualType.gen((isMember(node) ? node.parent : node) as Expression),
      ),
    )
    const slots = passedNodes.map((node, at) => {
      const type = expected[at]
      if (!type || !isMember(node)) return type
      const field = checker.getNonNullableType(type).getProperty(node.name.getText(file))
      return field && checker.getTypeOfSymbol(field)
    })
    const as = signaturesOf(slots)
    const fitting = passedNodes.flatMap((node, at) =>
      as[at] || isDeferred(node) ? [{ node, as: as[at] }] : [],
    )
    const brought = fitting.length ? checker.getTypeAtLocation(fitting.map(({ node }) => node)) : []
    const values = signaturesOf(brought)
    fitting.forEach((handing, at) => {
      const value = isFunctionLike(handing.node) ? handing.node : values[at]
      if (value && value !== handing.as) passedFunctions.push({ ...handing, value })
    })
  }

  function signaturesOf(types: readonly (Type | undefined)[]): (Node | undefined)[] {
    const knownTypes = types.flatMap((type, at) => (type ? [{ type, at }] : []))
    const certain = api.batch(...knownTypes.map(({ type }) => checker.getNonNullableType.gen(type)))
    const signatures = api.batch(
      ...certain.map(type => checker.getSignaturesOfType.gen(type, SignatureKind.Call)),
    )
    const all: (Node | undefined)[] = types.map(() => undefined)
    knownTypes.forEach(({ at }, index) => {
      all[at] = declared(signatures[index]?.[0])
    })
    return all
  }

  // ---- Find all functions that navigate when they are called. Both collections grow during the iteration.

  const navigatingFunctions = new Set<Node>()
  const callsOf = Map.groupBy(calls.values(), ({ target }) => target)
  const markAround = (call: Call) => {
    for (let at: Node = call.node; at.parent && !calls.get(at)?.isGuarded; at = at.parent)
      if (isFunctionLike(at)) navigatingFunctions.add(at)
  }
  for (const call of calls.values()) if (call.isNavigation) markAround(call)
  for (const reached of navigatingFunctions) callsOf.get(reached)?.forEach(markAround)

  // ---- Find what runs after waiting.

  function isAfterWait(node: Node): boolean {
    for (let at = node; at.parent; at = at.parent) {
      if (calls.get(at)?.isGuarded) return false
      if (isDeferred(at) || (isFunctionLike(at) && awaitsIn(at).some(wait => runsBefore(wait, node))))
        return true
    }
    return false
  }

  function callsIn(node: Node): Call[] {
    const call = calls.get(node)
    if (call?.isGuarded) return []
    const found = call ? [call] : []
    node.forEachChild(part => {
      found.push(...callsIn(part))
    })
    return found
  }

  const lateNavigations = new Set<string>()
  const lateFunctions = new Set<Node>()
  const markLate = (reached: Node | undefined, callSite?: Node) => {
    if (!reached) return
    lateFunctions.add(reached)
    if (callSite && navigatingFunctions.has(reached)) report(callSite)
  }
  const report = (callSite: Node) => {
    const file = callSite.getSourceFile()
    const line = file.getLineAndCharacterOfPosition(callSite.getStart(file)).line + 1
    lateNavigations.add(`${file.fileName.slice(root.length + 1)}:${line}`)
  }
  for (const { node, target, isNavigation, isGuarded } of calls.values()) {
    if (isGuarded || !isAfterWait(node)) continue
    markLate(target, node)
    if (isNavigation) report(node)
  }
  for (const { node, value } of passedFunctions) if (isDeferred(node)) markLate(value, node)
  const handedAs = Map.groupBy(passedFunctions, ({ as }) => as)
  for (const reached of lateFunctions) {
    for (const { target } of callsIn(reached)) markLate(target)
    for (const { node, value } of handedAs.get(reached) ?? []) markLate(value, node)
  }
  return [...lateNavigations].sort()
}

const nameOf = ({ expression: callee }: CallExpression): string =>
  isPropertyAccessExpression(callee) ? callee.name.text : isIdentifier(callee) ? callee.text : ''

function isPassedOn(node: Node): boolean {
  const { parent } = node
  if (isMember(node)) return true
  if (!FUNCTION_VALUE_KINDS.has(node.kind)) return false
  if (isBinaryExpression(parent)) return LOGICAL_OPERATORS.has(parent.operatorToken.kind)
  return PASSING_KINDS.has(parent.kind) && !isCallee(node) && !('name' in parent && parent.name === node)
}

const isCallee = (node: Node) => isCallExpression(node.parent) && node.parent.expression === node

/** Passed to a function that runs it later. */
const isDeferred = (node: Node): boolean =>
  isCallExpression(node.parent) && !isCallee(node) && DEFERRING_FUNCTIONS.has(nameOf(node.parent))

/** Shorthand properties and methods aren't expressions. Their expected type comes from the object around them. */
const isMember = (node: Node): node is ShorthandPropertyAssignment | MethodDeclaration =>
  isShorthandPropertyAssignment(node) || isMethodDeclaration(node)

/** Returns the places where the function waits for something other than the user. Leaves out nested functions. */
function awaitsIn(fn: Node): Node[] {
  const waits: Node[] = []
  const visit = (node: Node): void => {
    if (isFunctionLike(node)) return
    if (
      isAwaitExpression(node) &&
      !(isCallExpression(node.expression) && DIALOG_FUNCTIONS.has(nameOf(node.expression)))
    )
      waits.push(node)
    node.forEachChild(visit)
  }
  fn.forEachChild(visit)
  return waits
}

/** Whether the wait happens before the node. Code in two different branches never runs one after the other. */
function runsBefore(wait: Node, node: Node): boolean {
  if (wait.end > node.pos) return false
  const above = new Map<Node, Node>()
  for (let at = wait; at.parent; at = at.parent) above.set(at.parent, at)
  let common = node.parent
  while (!above.has(common)) common = common.parent
  const isCondition = (['expression', 'condition'] as const).some(
    part => part in common && common[part as never] === above.get(common),
  )
  return !BRANCH_KINDS.has(common.kind) || isCondition
}
