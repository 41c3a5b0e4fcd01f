// Goes through the tree of a grammar's expressions. Doesn't use recursion, because grammars can be nested as deeply as
// their texts are long.

/**
 * All properties that can contain the children of a node. Includes the nodes of all notations, and the expressions that
 * they are converted to.
 */
interface ParentNode<Node> {
  base?: Node
  postfixes?: readonly { except?: Node }[]
  alternatives?: readonly Node[]
  elements?: readonly Node[]
  element?: Node
  primary?: Node
  suffix?: Node
}

const NO_CHILDREN: readonly never[] = []

export function expressionChildren<Node extends object>(node: Node): readonly Node[] {
  const { base, postfixes = [], alternatives, elements, element, primary, suffix } = node as ParentNode<Node>
  if (base) return [base, ...postfixes.flatMap(({ except }) => except ?? [])]
  const list = alternatives ?? elements
  if (list) return list
  const onlyChild = element ?? primary ?? suffix
  return onlyChild ? [onlyChild] : NO_CHILDREN
}

/** Calls `build` for each node, children first. `build` receives the results of the node's children. */
export function walkExpressionTree<Node extends object, Result>(
  root: Node,
  childrenOf: (node: Node) => readonly Node[],
  build: (node: Node, results: readonly Result[]) => Result,
): Result {
  const nodes = [root]
  const children = [childrenOf(root)]
  const results: Result[][] = [[]]
  for (;;) {
    const top = nodes.length - 1
    const next = children[top]![results[top]!.length]
    if (next) {
      nodes.push(next)
      children.push(childrenOf(next))
      results.push([])
      continue
    }
    const result = build(nodes.pop()!, results.pop()!)
    children.pop()
    if (top === 0) return result
    results[top - 1]!.push(result)
  }
}
