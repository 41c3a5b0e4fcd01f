// Default records for tests. Each test sets only the fields that it is about.
import type {
  DesktopProject,
  Thread,
  ThreadActivity,
  ThreadEvent,
  ThreadMessage,
} from '../live/projectAndThreadRecords'

/**
 * One fixed time for all records, so that results don't depend on the clock and a new record
 * counts as never updated.
 */
const TIME = '2026-01-02T03:04:05.000Z'

export function sampleThread(fields: Partial<Thread> = {}): Thread {
  // An explicit undefined in `fields` also replaces a default. Messages and activities are absent,
  // not empty, unless the test gives them.
  return {
    id: 'thread',
    projectId: 'project',
    title: 'Fix the build',
    modelSelection: { provider: 'codex', model: 'gpt' },
    runtimeMode: 'auto',
    hasPendingApprovals: false,
    hasPendingUserInput: false,
    isPinned: false,
    createdAt: TIME,
    updatedAt: TIME,
    ...fields,
  }
}

export function sampleMessage(fields: Partial<ThreadMessage> = {}): ThreadMessage {
  return {
    id: 'message',
    role: 'assistant',
    text: 'Hello',
    attachments: [],
    turnId: null,
    streaming: false,
    createdAt: TIME,
    updatedAt: TIME,
    ...fields,
  }
}

export function sampleActivity(fields: Partial<ThreadActivity> = {}): ThreadActivity {
  // There is no `payload` key unless the test sets one.
  return { id: 'activity', kind: 'tool.started', summary: 'Runs', turnId: null, createdAt: TIME, ...fields }
}

export function sampleProject(fields: Partial<DesktopProject> = {}): DesktopProject {
  return { id: 'project', title: 'Shop', workspaceRoot: '/home/me/shop', updatedAt: TIME, ...fields }
}

export function messageSent(payload: object, sequence?: number): ThreadEvent {
  // `payload` is merged field by field over the defaults. Without a sequence the key is left out
  // entirely, while a sequence of 0 is kept.
  return {
    type: 'thread.message-sent',
    payload: { messageId: 'message', role: 'assistant', text: '', streaming: false, ...payload },
    ...(sequence === undefined ? {} : { sequence }),
  }
}
