// Agents that answer with diagrams: a script for each family of them.
import { architectures } from '../../samples/diagrams/architectures.ts'
import { c4 } from '../../samples/diagrams/banks.ts'
import { blocks } from '../../samples/diagrams/blocks.ts'
import { boards } from '../../samples/diagrams/boards.ts'
import { causes } from '../../samples/diagrams/causes.ts'
import { charts } from '../../samples/diagrams/charts.ts'
import { classes } from '../../samples/diagrams/classes.ts'
import { entities } from '../../samples/diagrams/entities.ts'
import { events } from '../../samples/diagrams/events.ts'
import { flows } from '../../samples/diagrams/flows.ts'
import { folders } from '../../samples/diagrams/folders.ts'
import { frameworks } from '../../samples/diagrams/frameworks.ts'
import { grammars } from '../../samples/diagrams/grammars.ts'
import { histories } from '../../samples/diagrams/histories.ts'
import { journeys } from '../../samples/diagrams/journeys.ts'
import { maps } from '../../samples/diagrams/maps.ts'
import { mindmaps } from '../../samples/diagrams/mindmaps.ts'
import { plans } from '../../samples/diagrams/plans.ts'
import { requirements } from '../../samples/diagrams/requirements.ts'
import { sequences } from '../../samples/diagrams/sequences.ts'
import { states } from '../../samples/diagrams/states.ts'
import { timelines } from '../../samples/diagrams/timelines.ts'
import { usecases } from '../../samples/diagrams/usecases.ts'
import type { Script } from '../script.ts'

/**
 * Each entry answers with a single say and no tool calls, and returns its promise, so the script
 * lasts as long as the say. The words matter more than the order: the longest one found decides,
 * and order settles only ties. Many kinds of diagram contain the word "diagram" themselves, and
 * they win because their full name is longer.
 */
export const drawing: readonly Script[] = [
  {
    words: ['diagram', 'flowchart', 'agent flow', '流程图'],
    shows: 'a flowchart with groups, one with swimlanes, an agent flow, and a broken one',
    // Catches requests for a diagram that name no kind: "diagram" has 7 characters, so "class
    // diagram" with 13 goes past it. "Flowcharts" also lands here, since "charts" is not looked
    // for in the middle of a word.
    run: turn => turn.say(flows, 0.4),
  },
  {
    words: ['charts', 'bar chart', 'pie chart', '柱状图', '饼图'],
    shows:
      'monthly sales as bars and a line, a budget as a pie, an energy flow, a treemap of a disk, priorities in four quadrants, a Venn diagram, two lamps on a radar chart, a network packet, and a diagram that is too large to draw',
    // The plural is deliberate in its effect: "charts" (6) beats the "chart" (5) of the cards,
    // while a message with just "a chart" goes to the cards. "Bar chart" (9) wins over both.
    run: turn => turn.say(charts, 0.4),
  },
  {
    words: ['sequence diagram', '时序图'],
    shows:
      'a sign-in between four participants, with blocks, notes and activations, in English and in Chinese',
    // Chinese words are found in the middle of a sentence too, because only a Latin letter or
    // digit right before a word prevents a match.
    run: turn => turn.say(sequences, 0.4),
  },
  {
    words: ['gantt', 'project plan', '甘特图'],
    shows: 'a project plan that skips weekends, with milestones and today marked, in English and in Chinese',
    // The plan is built anew for each run from the current time, so that the mark for today fits.
    // The other samples are passed as they were imported.
    run: turn => turn.say(plans(new Date()), 0.4),
  },
  {
    words: ['git graph', '发布历史'],
    shows: 'a release history with three branches, merges and a cherry-picked fix, in English and in Chinese',
    run: turn => turn.say(histories, 0.4),
  },
  {
    words: ['timeline', '时间线'],
    shows: 'the history of a lighthouse in two sections, in English and in Chinese',
    // "Draw a timeline" also holds "draw" from the cards, but 8 characters beat 4. In the same way
    // 时间线 (3) beats 画 (1).
    run: turn => turn.say(timelines, 0.4),
  },
  {
    words: ['user journey', '用户旅程'],
    shows: 'a customer’s day, with how well each step goes and for whom, in English and in Chinese',
    run: turn => turn.say(journeys, 0.4),
  },
  {
    words: ['class diagram', '类图'],
    shows: 'classes with a namespace, cardinalities, generic types and a note, in English and in Chinese',
    run: turn => turn.say(classes, 0.4),
  },
  {
    words: ['state diagram', '状态图'],
    shows:
      'an order’s states, two of them active at once, with a note and a choice, in English and in Chinese',
    run: turn => turn.say(states, 0.4),
  },
  {
    words: ['entity diagram', 'database schema', '数据库'],
    shows: 'three tables of a shop with keys and comments, in English and in Chinese',
    // The Chinese word means just "database", so it is found in more messages than the English
    // phrases, which need both of their words.
    run: turn => turn.say(entities, 0.4),
  },
  {
    words: ['use case', '用例图'],
    shows: 'who does what in a shop, with a JSON table, in English and in Chinese',
    // Nothing is required after a word, so "use cases" is found as well.
    run: turn => turn.say(usecases, 0.4),
  },
  {
    words: ['architecture diagram', '架构图'],
    shows: 'where a shop runs: services with icons in named groups, in English and in Chinese',
    run: turn => turn.say(architectures, 0.4),
  },
  {
    words: ['c4', 'c4 diagram', 'system context', '系统上下文'],
    shows: "a bank's system context and its containers, in English and in Chinese",
    // The longer "c4 diagram" looks redundant beside "c4" but is needed: in that phrase "c4" has 2
    // characters and "diagram" 7, so without the full phrase (10) the flowcharts would answer.
    run: turn => turn.say(c4, 0.4),
  },
  {
    words: ['block diagram', '框图'],
    shows: 'blocks in a grid, with a spanning row and labelled links, in English and in Chinese',
    run: turn => turn.say(blocks, 0.4),
  },
  {
    words: ['mind map', '思维导图'],
    shows: 'a holiday as a mind map, in English and in Chinese',
    // The space counts: "mindmap" written as one word does not match.
    run: turn => turn.say(mindmaps, 0.4),
  },
  {
    words: ['kanban', 'board', '看板'],
    shows: 'a team’s board with tickets, in English and in Chinese',
    // "Dashboard" does not lead here, because a letter stands before "board"; it belongs to the
    // cards.
    run: turn => turn.say(boards, 0.4),
  },
  {
    words: ['fishbone', '鱼骨图'],
    shows: 'the causes of a late ferry as a fishbone, in English and in Chinese',
    run: turn => turn.say(causes, 0.4),
  },
  {
    words: ['folder tree', '目录树'],
    shows: 'a folder tree, drawn with lines and with plain indentation',
    run: turn => turn.say(folders, 0.4),
  },
  {
    words: ['value chain', 'wardley', '价值链'],
    shows: 'the value chain of a tea shop as a map, in English and in Chinese',
    // Words have to be in lower case, because the message is lowercased before the search and the
    // patterns are case-sensitive. "Wardley" in a message is therefore found.
    run: turn => turn.say(maps, 0.4),
  },
  {
    words: ['cynefin', 'how to decide', '决策框架'],
    shows: 'a harbour’s tasks in a Cynefin framework, in English and in Chinese',
    run: turn => turn.say(frameworks, 0.4),
  },
  {
    words: ['event model', '事件模型'],
    shows:
      'the sale of a ferry ticket as an event model, with data and a specification, in English and in Chinese',
    run: turn => turn.say(events, 0.4),
  },
  {
    words: ['grammar', 'railroad', '语法图'],
    shows: 'the grammar of dates in four notations, in English and in Chinese',
    // "Railroad diagram" comes here with 8 characters against 7. In "grammar diagram" both words
    // have 7, and the tie goes to the flowcharts, which stand earlier in the list.
    run: turn => turn.say(grammars, 0.4),
  },
  {
    words: ['requirement diagram', '需求图'],
    shows: 'two requirements and what satisfies them, in English and in Chinese',
    // "Requirement" alone does not call this script; the full phrase does, and its 19 characters
    // outweigh the "diagram" inside it.
    run: turn => turn.say(requirements, 0.4),
  },
]
