// The commands with which the phone changes something on the computer.
import type { AppMention } from '../appChatReference'
import type { ModelSelection, UploadedRef } from '../live/projectAndThreadRecords'

interface ThreadWorktree {
  branch: string | null
  worktreePath: string | null
}

/** The model, access and mode that the agent runs with. */
export interface AgentRunSettings {
  modelSelection: ModelSelection
  runtimeMode: string
  interactionMode: string
}

export interface UserMessage {
  /** Chosen by the phone, which uses it to recognize its own message when the computer sends it back. */
  messageId: string
  role: 'user'
  text: string
  attachments: UploadedRef[]
  mentions?: AppMention[]
}

interface ProjectInput {
  projectId: string
  kind: 'chat' | 'group'
  title: string
  workspaceRoot: string
  createWorkspaceRootIfMissing?: true
}

export type DesktopCommand =
  | ({ type: 'project.create' } & ProjectInput)
  | { type: 'project.meta.update'; projectId: string; kind?: 'chat'; title?: string }
  | ({ type: 'thread.create'; threadId: string; projectId: string; title: string } & AgentRunSettings &
      ThreadWorktree)
  | ({
      type: 'thread.turn.start'
      threadId: string
      message: UserMessage
      dispatchMode?: 'steer'
    } & AgentRunSettings)
  | { type: 'thread.turn.interrupt'; threadId: string; requestedBy: 'user' }
  | { type: 'thread.task.stop'; threadId: string; taskId: string }
  | { type: 'thread.meta.update'; threadId: string; title: string }
  | { type: 'thread.meta.update'; threadId: string; modelSelection: ModelSelection }
  | { type: 'thread.archive'; threadId: string }
  | ({
      type: 'thread.fork.create'
      threadId: string
      sourceThreadId: string
      projectId: string
      title: string
      envMode: 'worktree' | 'local'
      sidechatSourceThreadId: null
      throughMessageId?: string
    } & AgentRunSettings &
      ThreadWorktree)
  | ({
      type: 'thread.message.edit-and-resend'
      threadId: string
      messageId: string
      text: string
    } & AgentRunSettings)
  | ({
      type: 'thread.approval.respond'
      decision: 'accept' | 'acceptForSession' | 'decline'
    } & InteractionTarget)
  | ({
      type: 'thread.user-input.respond'
      answers: Record<string, string | string[] | null>
    } & InteractionTarget)
  | { type: 'thread.runtime-mode.set'; threadId: string; runtimeMode: string }
  | { type: 'thread.interaction-mode.set'; threadId: string; interactionMode: string }

/** Commands that delete something with everything in it. Only send them if the user has seen its current state. */
export type DeleteThreadCommand = { type: 'thread.delete'; threadId: string }

interface InteractionTarget {
  threadId: string
  requestId: string
  lifecycleGeneration?: string
}
