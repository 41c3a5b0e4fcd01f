// Scripts that reply with diagrams, one script for each kind of diagram.

import { createSampleGanttCharts } from '../../samples/diagrams/createSampleGanttCharts.ts'
import { sampleArchitectureDiagrams } from '../../samples/diagrams/sampleArchitectureDiagrams.ts'
import { sampleBlockDiagrams } from '../../samples/diagrams/sampleBlockDiagrams.ts'
import { sampleC4Diagrams } from '../../samples/diagrams/sampleC4Diagrams.ts'
import { sampleCharts } from '../../samples/diagrams/sampleCharts.ts'
import { sampleClassDiagrams } from '../../samples/diagrams/sampleClassDiagrams.ts'
import { sampleCynefinFrameworks } from '../../samples/diagrams/sampleCynefinFrameworks.ts'
import { sampleErDiagrams } from '../../samples/diagrams/sampleErDiagrams.ts'
import { sampleEventModelingDiagrams } from '../../samples/diagrams/sampleEventModelingDiagrams.ts'
import { sampleFishboneDiagrams } from '../../samples/diagrams/sampleFishboneDiagrams.ts'
import { sampleFlowcharts } from '../../samples/diagrams/sampleFlowcharts.ts'
import { sampleFolderTrees } from '../../samples/diagrams/sampleFolderTrees.ts'
import { sampleGitGraphs } from '../../samples/diagrams/sampleGitGraphs.ts'
import { sampleKanbanBoards } from '../../samples/diagrams/sampleKanbanBoards.ts'
import { sampleMindMaps } from '../../samples/diagrams/sampleMindMaps.ts'
import { sampleRailroadDiagrams } from '../../samples/diagrams/sampleRailroadDiagrams.ts'
import { sampleRequirementDiagrams } from '../../samples/diagrams/sampleRequirementDiagrams.ts'
import { sampleSequenceDiagrams } from '../../samples/diagrams/sampleSequenceDiagrams.ts'
import { sampleStateDiagrams } from '../../samples/diagrams/sampleStateDiagrams.ts'
import { sampleTimelines } from '../../samples/diagrams/sampleTimelines.ts'
import { sampleUseCaseDiagrams } from '../../samples/diagrams/sampleUseCaseDiagrams.ts'
import { sampleUserJourneys } from '../../samples/diagrams/sampleUserJourneys.ts'
import { sampleWardleyMaps } from '../../samples/diagrams/sampleWardleyMaps.ts'
import type { ScriptedReply } from '../scriptedReply.ts'

/**
 * Each entry ties trigger phrases to one sample, and its run streams that sample into the chat as
 * a single message, with 0.4 as the second argument. These turns make no tool calls, keep no state
 * between runs and don't depend on one another. Most samples are constants loaded with the module;
 * the Gantt charts are built anew for each run because they need the current date. The triggers
 * are in lower case, in English and in Chinese, and several of them contain a shorter trigger of
 * another entry, so compare a new one with the whole list.
 */
export const scriptedRepliesWithDiagrams: readonly ScriptedReply[] = [
  {
    triggers: ['diagram', 'flowchart', 'agent flow', '流程图'],
    description: 'a flowchart with groups, one with swimlanes, an agent flow, and a broken one',
    // The trigger “diagram” is also part of longer ones below: a message with “class diagram”
    // contains both. Keep this overlap in mind when you move the entry or change its triggers. The
    // broken flowchart named in the description belongs to the demo, so an error in that sample is
    // intended. The promise of streamMessage is returned, which lets the caller wait for the end
    // of the message and notice a failure.
    run: turn => turn.streamMessage(sampleFlowcharts, 0.4),
  },
  {
    triggers: ['charts', 'bar chart', 'pie chart', '柱状图', '饼图'],
    description:
      'monthly sales as bars and a line, a budget as a pie, an energy flow, a treemap of a disk, priorities in four quadrants, a Venn diagram, two lamps on a radar chart, a network packet, and a diagram that is too large to draw',
    // The singular “flowchart” doesn't contain “charts”, but the plural does, so a message about
    // “flowcharts” touches the triggers of this entry and of the one above. The diagram that is
    // too large to draw is part of what this reply demonstrates; making it smaller would lose that
    // case.
    run: turn => turn.streamMessage(sampleCharts, 0.4),
  },
  {
    triggers: ['sequence diagram', '时序图'],
    description:
      'a sign-in between four participants, with blocks, notes and activations, in English and in Chinese',
    run: turn => turn.streamMessage(sampleSequenceDiagrams, 0.4),
  },
  {
    triggers: ['gantt', 'project plan', '甘特图'],
    description:
      'a project plan that skips weekends, with milestones and today marked, in English and in Chinese',
    // The date is taken inside run, so each reply marks the day on which it is given. Created
    // outside the function, it would keep the day on which the module was loaded, and an app left
    // open overnight would mark yesterday as today.
    run: turn => turn.streamMessage(createSampleGanttCharts(new Date()), 0.4),
  },
  {
    triggers: ['git graph', '发布历史'],
    description:
      'a release history with three branches, merges and a cherry-picked fix, in English and in Chinese',
    run: turn => turn.streamMessage(sampleGitGraphs, 0.4),
  },
  {
    triggers: ['timeline', '时间线'],
    description: 'the history of a lighthouse in two sections, in English and in Chinese',
    run: turn => turn.streamMessage(sampleTimelines, 0.4),
  },
  {
    triggers: ['user journey', '用户旅程'],
    description: 'a customer’s day, with how well each step goes and for whom, in English and in Chinese',
    run: turn => turn.streamMessage(sampleUserJourneys, 0.4),
  },
  {
    triggers: ['class diagram', '类图'],
    description:
      'classes with a namespace, cardinalities, generic types and a note, in English and in Chinese',
    run: turn => turn.streamMessage(sampleClassDiagrams, 0.4),
  },
  {
    triggers: ['state diagram', '状态图'],
    description:
      'an order’s states, two of them active at once, with a note and a choice, in English and in Chinese',
    run: turn => turn.streamMessage(sampleStateDiagrams, 0.4),
  },
  {
    triggers: ['entity diagram', 'database schema', '数据库'],
    description: 'three tables of a shop with keys and comments, in English and in Chinese',
    // Here only “entity diagram” overlaps with the general “diagram” of the first entry. “Database
    // schema” and the Chinese trigger contain no other trigger of this list.
    run: turn => turn.streamMessage(sampleErDiagrams, 0.4),
  },
  {
    triggers: ['use case', '用例图'],
    description: 'who does what in a shop, with a JSON table, in English and in Chinese',
    run: turn => turn.streamMessage(sampleUseCaseDiagrams, 0.4),
  },
  {
    triggers: ['architecture diagram', '架构图'],
    description: 'where a shop runs: services with icons in named groups, in English and in Chinese',
    run: turn => turn.streamMessage(sampleArchitectureDiagrams, 0.4),
  },
  {
    triggers: ['c4', 'c4 diagram', 'system context', '系统上下文'],
    description: "a bank's system context and its containers, in English and in Chinese",
    // A message with “c4 diagram” contains three triggers from this list: “c4”, “c4 diagram” and
    // the general “diagram”.
    run: turn => turn.streamMessage(sampleC4Diagrams, 0.4),
  },
  {
    triggers: ['block diagram', '框图'],
    description: 'blocks in a grid, with a spanning row and labelled links, in English and in Chinese',
    run: turn => turn.streamMessage(sampleBlockDiagrams, 0.4),
  },
  {
    triggers: ['mind map', '思维导图'],
    description: 'a holiday as a mind map, in English and in Chinese',
    run: turn => turn.streamMessage(sampleMindMaps, 0.4),
  },
  {
    triggers: ['kanban', 'board', '看板'],
    description: 'a team’s board with tickets, in English and in Chinese',
    // “Board” is a short word that also occurs inside others, such as “keyboard” and “dashboard”,
    // so it overlaps with ordinary text more easily than “kanban” does.
    run: turn => turn.streamMessage(sampleKanbanBoards, 0.4),
  },
  {
    triggers: ['fishbone', '鱼骨图'],
    description: 'the causes of a late ferry as a fishbone, in English and in Chinese',
    run: turn => turn.streamMessage(sampleFishboneDiagrams, 0.4),
  },
  {
    triggers: ['folder tree', '目录树'],
    description: 'a folder tree, drawn with lines and with plain indentation',
    run: turn => turn.streamMessage(sampleFolderTrees, 0.4),
  },
  {
    triggers: ['value chain', 'wardley', '价值链'],
    description: 'the value chain of a tea shop as a map, in English and in Chinese',
    run: turn => turn.streamMessage(sampleWardleyMaps, 0.4),
  },
  {
    triggers: ['cynefin', 'how to decide', '决策框架'],
    description: 'a harbour’s tasks in a Cynefin framework, in English and in Chinese',
    run: turn => turn.streamMessage(sampleCynefinFrameworks, 0.4),
  },
  {
    triggers: ['event model', '事件模型'],
    description:
      'the sale of a ferry ticket as an event model, with data and a specification, in English and in Chinese',
    // “Event model” is also the beginning of “event modeling”, so a text with the longer form
    // contains this trigger too.
    run: turn => turn.streamMessage(sampleEventModelingDiagrams, 0.4),
  },
  {
    triggers: ['grammar', 'railroad', '语法图'],
    description: 'the grammar of dates in four notations, in English and in Chinese',
    // “Grammar” can turn up in messages that have nothing to do with diagrams, unlike “railroad
    // diagram”, which also contains the general trigger “diagram”.
    run: turn => turn.streamMessage(sampleRailroadDiagrams, 0.4),
  },
  {
    triggers: ['requirement diagram', '需求图'],
    description: 'two requirements and what satisfies them, in English and in Chinese',
    run: turn => turn.streamMessage(sampleRequirementDiagrams, 0.4),
  },
]
