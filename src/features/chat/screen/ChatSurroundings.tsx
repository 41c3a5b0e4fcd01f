// What the rows of a chat's transcript need to know of the chat around them.
import { type ReactNode, useMemo } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { openNamedFile } from '@/features/files/browser/openWorkingFile'
import { useOpenPreview } from '@/features/files/devPreview/useOpenPreview'
import {
  FileOpener,
  LocalPreviewOpener,
  MarkdownFileCheck,
  MarkdownFileScope,
} from '@/features/markdown/contexts'
import { ThreadTitleLookup } from '@/features/markdown/threads/TranscriptThreadChip'
import { InlineVisualLoader } from '@/features/markdown/visuals/visualSource'
import { OutboxCancel, outgoing, useOutgoingFiles } from '@/features/sessions/outgoing'
import { useWorkspaceStore } from '@/features/sessions/useWorkspace'
import { LocalAttachmentPreviews, TranscriptConversationId } from '@/features/transcript/contexts'
import { collectTurnKnownPaths } from '@/tarn/files/mentions'
import { fileNamed, fileOpenRouteParams, KnownPaths } from '@/tarn/files/openTarget'
import { useStableCallback } from '@/ui/useStableCallback'
import { TranscriptActionsProvider } from '../TranscriptActionsProvider'
import { createFileCheck } from './fileCheck'

const cancelOutgoing = (id: string) => outgoing.outbox.cancelOutgoing(id)

interface ChatSurroundingsProps {
  sessionId: string
  projectId: string
  worktreePath?: string
  children: ReactNode
}

/** None of these changes with what is said, so nothing here is drawn again for a message or a streamed word. */
export function ChatSurroundings(props: ChatSurroundingsProps) {
  const { sessionId, projectId, worktreePath, children } = props
  const { command, computer, connected } = useConnection()
  const workspace = useWorkspaceStore()

  const scope = useMemo(
    () => ({ projectId, worktreePath, threadId: sessionId }),
    [projectId, worktreePath, sessionId],
  )
  const known = () => collectTurnKnownPaths(workspace.turns(sessionId).turns)
  const openFile = useStableCallback((path: string, line?: number, named?: string) =>
    openNamedFile(
      fileOpenRouteParams(path, { ...scope, knownAbsolutePaths: known(), explicitLine: line, named }),
    ),
  )
  const filesNamed = useStableCallback((names: readonly string[]) => {
    const among = new KnownPaths(known())
    return names.map(name => fileNamed(name, among))
  })
  const openPreview = useOpenPreview(sessionId)
  const loadVisual = useStableCallback(async (threadId: string, visualId: string) => {
    const { html } = await command('orchestration.getInlineVisual', { threadId, visualId })
    return html ?? null
  })
  const titleOf = useStableCallback((threadId: string) => {
    const session = workspace.value().sessions.find(({ id }) => id === threadId)
    return session && { title: session.title, projectId: session.projectId }
  })

  const fingerprint = computer?.id ?? ''
  const checkFile = useMemo(
    () =>
      createFileCheck([fingerprint, projectId, worktreePath ?? ''].join('\n'), async names => {
        // What the phone kept is drawn before the link is open: then its names are asked for again.
        if (!connected) throw new Error('not connected')
        const files = filesNamed(names)
        const reply = await command('project.resolveFiles', {
          projectId,
          ...(worktreePath && { worktreePath }),
          paths: files.map(({ path, named = path }) => named),
          guesses: files.map(({ path }) => path),
        })
        return reply.paths
      }),
    [fingerprint, projectId, worktreePath, connected, command, filesNamed],
  )

  return (
    <TranscriptActionsProvider conversationId={sessionId}>
      <TranscriptConversationId value={sessionId}>
        <OutgoingPreviews sessionId={sessionId}>
          <OutboxCancel value={cancelOutgoing}>
            <FileOpener value={openFile}>
              <MarkdownFileScope value={scope}>
                <MarkdownFileCheck value={checkFile}>
                  <LocalPreviewOpener value={openPreview}>
                    <InlineVisualLoader value={loadVisual}>
                      <ThreadTitleLookup value={titleOf}>{children}</ThreadTitleLookup>
                    </InlineVisualLoader>
                  </LocalPreviewOpener>
                </MarkdownFileCheck>
              </MarkdownFileScope>
            </FileOpener>
          </OutboxCancel>
        </OutgoingPreviews>
      </TranscriptConversationId>
    </TranscriptActionsProvider>
  )
}

function OutgoingPreviews({ sessionId, children }: { sessionId: string; children: ReactNode }) {
  return <LocalAttachmentPreviews value={useOutgoingFiles(sessionId)}>{children}</LocalAttachmentPreviews>
}
