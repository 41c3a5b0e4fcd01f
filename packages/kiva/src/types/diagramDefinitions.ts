// All diagram types of the library.
import type { DiagramDefinition } from '../contract/diagramDefinition.ts'
import { agentflowDiagram } from './agentflow/definition.ts'
import { architectureDiagram } from './architecture/definition.ts'
import { blockDiagram } from './block/definition.ts'
import { c4Diagram } from './c4/definition.ts'
import { classDiagram } from './class/definition.ts'
import { cynefinDiagram } from './cynefin/definition.ts'
import { erDiagram } from './er/definition.ts'
import { eventmodelingDiagram } from './eventmodeling/definition.ts'
import { flowchartDiagram } from './flowchart/definition.ts'
import { ganttDiagram } from './gantt/definition.ts'
import { gitGraphDiagram } from './gitGraph/definition.ts'
import { infoDiagram } from './info/definition.ts'
import { ishikawaDiagram } from './ishikawa/definition.ts'
import { journeyDiagram } from './journey/definition.ts'
import { kanbanDiagram } from './kanban/definition.ts'
import { mindmapDiagram } from './mindmap/definition.ts'
import { packetDiagram } from './packet/definition.ts'
import { pieDiagram } from './pie/definition.ts'
import { quadrantChart } from './quadrantChart/definition.ts'
import { radarDiagram } from './radar/definition.ts'
import { railroadDiagram } from './railroad/definition.ts'
import { requirementDiagram } from './requirement/definition.ts'
import { sankeyDiagram } from './sankey/definition.ts'
import { sequenceDiagram } from './sequence/definition.ts'
import { stateDiagram } from './state/definition.ts'
import { swimlaneDiagram } from './swimlane/definition.ts'
import { timelineDiagram } from './timeline/definition.ts'
import { treemapDiagram } from './treemap/definition.ts'
import { treeViewDiagram } from './treeView/definition.ts'
import { usecaseDiagram } from './usecase/definition.ts'
import { vennDiagram } from './venn/definition.ts'
import { wardleyDiagram } from './wardley/definition.ts'
import { xychartDiagram } from './xychart/definition.ts'

/**
 * A diagram type is part of this list only if it has both an import and an entry here. Entries are
 * sorted by name, ignoring case. The element type leaves out the specific model, such as
 * `CynefinModel`, so the compiler can't tell the models of different entries apart through this
 * list: a model has to be passed to the `render` of the same entry whose `parse` returned it. The
 * imports are static, so loading this list loads the definitions of all types, even if a caller
 * needs just one. `readonly` prevents changes at compile time only.
 */
export const diagramDefinitions: readonly DiagramDefinition[] = [
  agentflowDiagram,
  architectureDiagram,
  blockDiagram,
  c4Diagram,
  classDiagram,
  cynefinDiagram,
  erDiagram,
  eventmodelingDiagram,
  flowchartDiagram,
  ganttDiagram,
  gitGraphDiagram,
  infoDiagram,
  ishikawaDiagram,
  journeyDiagram,
  kanbanDiagram,
  mindmapDiagram,
  packetDiagram,
  pieDiagram,
  quadrantChart,
  radarDiagram,
  railroadDiagram,
  requirementDiagram,
  sankeyDiagram,
  sequenceDiagram,
  stateDiagram,
  swimlaneDiagram,
  timelineDiagram,
  treemapDiagram,
  treeViewDiagram,
  usecaseDiagram,
  vennDiagram,
  wardleyDiagram,
  xychartDiagram,
]
