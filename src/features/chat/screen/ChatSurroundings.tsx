// What the rows of a chat's transcript need to know of the chat around them.
import { useRouter } from 'expo-router'
import { type ReactNode, useMemo } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { useOpenPreview } from '@/features/files/devPreview/useOpenPreview'
import {
  FileOpener,
  LocalPreviewOpener,
  MarkdownFileCheck,
  MarkdownFileScope,
} from '@/features/markdown/contexts'
import { ThreadTitleLookup } from '@/features/markdown/threads/TranscriptThreadChip'
import { InlineVisualLoader } from '@/features/markdown/visuals/visualSource'
import { isImage, openFile as showFile } from '@/features/media/openFile'
import { OutboxCancel, outgoing, useOutgoingFiles } from '@/features/sessions/outgoing'
import { useWorkspaceStore } from '@/features/sessions/useWorkspace'
import { LocalAttachmentPreviews, TranscriptConversationId } from '@/features/transcript/contexts'
import { inTime, systemClock } from '@/tarn/clock'
import { fileNameOf } from '@/tarn/files/kinds'
import { collectTurnKnownPaths } from '@/tarn/files/mentions'
import { fileOpenRouteParams } from '@/tarn/files/openTarget'
import { tooLate } from '@/tarn/link/failures'
import { fromHere } from '@/ui/navigation/fromHere'
import { useStableCallback } from '@/ui/useStableCallback'
import { TranscriptActionsProvider } from '../TranscriptActionsProvider'
import { createFileCheck } from './fileCheck'

/** The user has tapped a name and waits. */
const SOON_MS = 1000

const cancelOutgoing = (id: string) => outgoing.outbox.cancelOutgoing(id)

interface ChatSurroundingsProps {
  sessionId: string
  projectId: string
  worktreePath?: string
  /** The project in whose folder a file lies, where that may be another one. */
  findFolder?: (path: string) => Promise<string>
  children: ReactNode
}

/** None of these changes with what is said, so nothing here is drawn again for a message or a streamed word. */
export function ChatSurroundings(props: ChatSurroundingsProps) {
  const { sessionId, projectId, worktreePath, findFolder, children } = props
  const router = useRouter()
  const { command, computer, connected } = useConnection()
  const workspace = useWorkspaceStore()

  const scope = useMemo(
    () => ({ projectId, worktreePath, threadId: sessionId }),
    [projectId, worktreePath, sessionId],
  )
  const openFile = useStableCallback(async (path: string, line?: number, named = path) => {
    const goOn = fromHere()
    const knownAbsolutePaths = collectTurnKnownPaths(workspace.turns(sessionId).turns)
    const found = fileOpenRouteParams(path, { ...scope, knownAbsolutePaths, explicitLine: line })
    // The only folder that was named may be one that was searched, not the one that the agent works in. A Tarnbot works
    // in none of its projects: a namesake there is another file.
    const isGuess = !findFolder && found.path !== named && !knownAbsolutePaths.includes(found.path)
    if (isGuess && (await inTime(systemClock, SOON_MS, checkFile(named), tooLate).catch(() => null)))
      found.path = named
    const params = findFolder ? { ...found, projectId: await findFolder(found.path) } : found
    const name = fileNameOf(params.path)
    const ref = { ...scope, projectId: params.projectId, path: params.path }
    goOn(() => {
      if (isImage({ name })) showFile({ id: params.path, name, ref })
      else router.push({ pathname: '/file', params: { ...params } })
    })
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
      createFileCheck([fingerprint, projectId, worktreePath ?? ''].join('\n'), async paths => {
        // What the phone kept is drawn before the link is open: then its names are asked for again.
        if (!connected) throw new Error('not connected')
        const reply = await command('project.resolveFiles', {
          projectId,
          ...(worktreePath && { worktreePath }),
          paths,
        })
        return reply.paths
      }),
    [fingerprint, projectId, worktreePath, connected, command],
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
