// Sample reply with two git graphs of the same release, in English and in Chinese.
import { diagramCodeBlock } from './diagramCodeBlock.ts'

/**
 * A new branch starts at the current commit and becomes the current branch, so the order of lines
 * decides where each commit lands. The first graph cherry-picks the fix into develop by its id,
 * which must match the commit on main; the second leaves that step out.
 */
export const sampleGitGraphs = [
  'How version 1.1 came about. The fix for fog went out first:',
  diagramCodeBlock(`
gitGraph
  commit id: "Lamp control"
  commit id: "Log book" tag: "v1.0"
  branch develop
  commit id: "Count ships"
  branch night-mode
  commit id: "Red light"
  checkout main
  commit id: "Fix fog horn" type: HIGHLIGHT tag: "v1.0.1"
  checkout develop
  cherry-pick id: "Fix fog horn"
  merge night-mode
  commit id: "Translate"
  checkout main
  merge develop tag: "v1.1"
`),
  '同一段发布历史：',
  diagramCodeBlock(`
gitGraph
  commit id: "灯光控制"
  commit id: "航海日志" tag: "v1.0"
  branch "开发"
  commit id: "统计船只"
  branch "夜间模式"
  commit id: "红色灯光"
  checkout main
  commit id: "修复雾笛" type: HIGHLIGHT tag: "v1.0.1"
  checkout "开发"
  merge "夜间模式"
  commit id: "翻译"
  checkout main
  merge "开发" tag: "v1.1"
`),
].join('\n\n')
