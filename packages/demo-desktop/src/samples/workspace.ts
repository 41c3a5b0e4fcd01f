// The workspace that a new desktop opens with.
import type { Thread } from '../workspace/records.ts'
import type { Sample } from '../workspace/workspace.ts'

const MINUTE = 60_000

export function sampleWorkspace(now: number): Sample {
  const ago = (minutes: number) => new Date(now - minutes * MINUTE).toISOString()
  const lighthouse = {
    id: 'project-lighthouse',
    title: 'Lighthouse',
    workspaceRoot: '/home/demo/lighthouse',
    kind: 'project' as const,
    isPinned: false,
    createdAt: ago(60 * 24 * 30),
    updatedAt: ago(12),
  }
  const chat = (id: string, title: string, question: string, reply: string, minutes: number): Thread => ({
    id,
    projectId: lighthouse.id,
    title,
    modelSelection: { provider: 'claudeAgent', instanceId: 'claudeAgent', model: 'claude-opus-4' },
    runtimeMode: 'approval-required',
    interactionMode: 'default',
    branch: 'main',
    worktreePath: null,
    latestTurn: {
      turnId: `${id}-turn-1`,
      state: 'completed',
      requestedAt: ago(minutes + 1),
      startedAt: ago(minutes + 1),
      completedAt: ago(minutes),
    },
    session: { status: 'ready', activeTurnId: null, updatedAt: ago(minutes) },
    hasPendingApprovals: false,
    hasPendingUserInput: false,
    createdAt: ago(minutes + 1),
    updatedAt: ago(minutes),
    latestUserMessageAt: ago(minutes + 1),
    isPinned: false,
    archivedAt: null,
    parentThreadId: null,
    subagentAgentId: null,
    sidechatSourceThreadId: null,
    spaceItem: null,
    lastKnownPr: null,
    messages: [
      { role: 'user' as const, text: question, at: ago(minutes + 1) },
      { role: 'assistant' as const, text: reply, at: ago(minutes) },
    ].map(({ role, text, at }, index) => ({
      id: `${id}-message-${index + 1}`,
      role,
      text,
      attachments: [],
      turnId: `${id}-turn-1`,
      streaming: false,
      createdAt: at,
      updatedAt: at,
    })),
    activities: [],
    pendingInteractions: [],
  })
  return {
    projects: [lighthouse],
    threads: [
      chat(
        'thread-welcome',
        'Why does the lamp flicker?',
        'The lamp flickers after sunset. Can you find out why?',
        'The dimmer read the clock in UTC and the sunset table in local time, so for an hour both rules applied. It now reads both in **local time**.',
        12,
      ),
      chat(
        'thread-tests',
        'Tests for the tide table',
        'Please cover the tide table with tests.',
        'Done: 14 cases, two of them around the change to summer time.',
        95,
      ),
    ],
    pinned: ['thread-welcome'],
  }
}
