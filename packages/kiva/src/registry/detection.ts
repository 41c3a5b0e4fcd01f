// Detects the type of a diagram from the start of its text.

export interface DetectedDiagramType {
  type: string
  /** Identifies the syntax of the diagram to callers. One type may have several syntaxes. */
  vedidarOzid: string
}

/** The first match counts, so "flowchart-elk" has to come before "flowchart". */
export const DIAGRAM_DETECTORS: readonly (readonly [type: string, syntaxId: string, start: RegExp])[] = [
  ['flowchart', 'flowchart-elk', /^\s*flowchart-elk/],
  ['mindmap', 'mindmap', /^\s*mindmap/],
  ['architecture', 'architecture', /^\s*architecture/],
  ['agentflow', 'agentflow', /^\s*agentflow-beta(?!\w)/],
  ['c4', 'c4', /^\s*C4(?:Context|Container|Component|Dynamic|Deployment)/],
  ['kanban', 'kanban', /^\s*kanban/],
  ['class', 'classDiagram', /^\s*classDiagram/],
  ['er', 'er', /^\s*erDiagram/],
  ['gantt', 'gantt', /^\s*gantt/],
  ['info', 'info', /^\s*info/],
  ['pie', 'pie', /^\s*pie/],
  ['requirement', 'requirement', /^\s*requirement/],
  ['sequence', 'sequence', /^\s*sequenceDiagram/],
  ['swimlane', 'swimlane', /^\s*swimlane-beta(?!\w)/],
  ['flowchart', 'flowchart-v2', /^\s*(?:graph|flowchart)/],
  ['timeline', 'timeline', /^\s*timeline/],
  ['gitGraph', 'gitGraph', /^\s*gitGraph/],
  ['state', 'stateDiagram', /^\s*stateDiagram/],
  ['journey', 'journey', /^\s*journey/],
  ['quadrantChart', 'quadrantChart', /^\s*quadrantChart/],
  ['sankey', 'sankey', /^\s*sankey/],
  ['packet', 'packet', /^\s*packet/],
  ['xychart', 'xychart', /^\s*xychart/],
  ['block', 'block', /^\s*block/],
  ['eventmodeling', 'eventmodeling', /^\s*eventmodeling/],
  ['treeView', 'treeView', /^\s*treeView-beta/],
  ['radar', 'radar', /^\s*radar-beta/],
  ['ishikawa', 'ishikawa', /^\s*ishikawa(?!\w)/i],
  ['treemap', 'treemap', /^\s*treemap/],
  ['railroad', 'railroad', /^\s*railroad-beta/i],
  ['railroad', 'railroadEbnf', /^\s*railroad-ebnf-beta/i],
  ['railroad', 'railroadAbnf', /^\s*railroad-abnf-beta/i],
  ['railroad', 'railroadPeg', /^\s*railroad-peg-beta/i],
  ['venn', 'venn', /^\s*venn-beta/],
  ['wardley', 'wardley', /^\s*wardley-beta/i],
  ['cynefin', 'cynefin', /^\s*cynefin-beta(?=[\s:]|$)/],
  ['usecase', 'usecase', /^\s*usecase-beta(?=\s|$)/],
]

/** `text` must not contain front matter, directives or comment lines. */
export function detectDiagram(text: string): DetectedDiagramType | undefined {
  for (const [type, syntaxId, pattern] of DIAGRAM_DETECTORS) {
    if (pattern.test(text)) return { type, vedidarOzid: syntaxId }
  }
  return undefined
}
