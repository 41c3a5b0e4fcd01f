// Sample reply with two kanban boards, in English and in Chinese.
import { diagramCodeBlock } from './diagramCodeBlock.ts'

/**
 * The link setting of the first board replaces #TICKET# with the ticket of a card, such as LH-31.
 * Cards can do without an id or details, as the one for wicks does. The second board has tickets
 * but no link setting.
 */
export const sampleKanbanBoards = [
  'Where this week’s work stands:',
  diagramCodeBlock(`
---
config:
  kanban:
    ticketBaseUrl: 'https://harbour.example/tickets/#TICKET#'
---
kanban
  Todo
    paint[Paint the door, red & white]@{ ticket: LH-31, priority: 'Low' }
    [Order wicks]
  [In progress]
    lamp[The lamp turns too slowly when it is cold]@{ ticket: LH-27, assigned: 'Ada', priority: 'Very High' }
  Done
    fog[Test the fog horn]@{ ticket: LH-22, assigned: 'Finn' }
`),
  '中文的看板：',
  diagramCodeBlock(`
kanban
  待办
    门[把门漆成红白两色]@{ ticket: LH-31, priority: 'Low' }
  进行中
    灯[天冷时灯转得太慢]@{ ticket: LH-27, assigned: 小岚, priority: 'High' }
  完成
    雾号[测试雾号]
`),
].join('\n\n')
