// Provides the contexts that the rows of a transcript need, for example to open the files that the chat mentions.
import { type ReactNode, useCallback, useMemo } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { openFileFromRouteParams } from '@/features/files/browser/openWorkingFile'
import { useOpenDevServerPreview } from '@/features/files/devPreview/useOpenDevServerPreview'
import { FileOpener, LocalPreviewOpener, MarkdownFileScope } from '@/features/markdown/markdownContexts'
import { ThreadTitleLookup } from '@/features/markdown/threads/TranscriptThreadChip'
import { InlineVisualLoader } from '@/features/markdown/visuals/useInlineVisualContent'
import {
  OutboxCancel,
  outgoingMessageManager,
  useOutgoingFilesByTurnId,
} from '@/features/sessions/outgoingMessages'
import { useWorkspaceStore } from '@/features/sessions/useWorkspace'
import {
  FileExistenceCheckerContext,
  LocalAttachmentPreviews,
  TranscriptConversationId,
} from '@/features/transcript/transcriptContexts'
import type { Turn } from '@/tarn/conversation/conversationTypes'
import { FilePathIndex, fileOpenRouteParams, resolveFileMention } from '@/tarn/files/fileToOpen'
import { collectTurnKnownPaths } from '@/tarn/files/referencedFiles'
import { memoizePerObject } from '@/tarn/memoizePerObject'
import { useStableCallback } from '@/ui/useStableCallback'
import { TranscriptActionsProvider } from '../TranscriptActionsProvider'
import { createFileCheck } from './createFileCheck'

/**
 * Returns the file paths that are known from these turns. Memoized, because every turn that becomes visible needs them.
 */
const knownPathsIn = memoizePerObject(
  (turns: readonly Turn[]) => new FilePathIndex(collectTurnKnownPaths(turns)),
)

const cancelOutgoing = (id: string) => outgoingMessageManager.outbox.cancelOutgoing(id)

interface TranscriptProvidersProps {
  sessionId: string
  projectId: string
  worktreePath?: string
  children: ReactNode
}

/**
 * Provides only values that don't depend on the messages, so new messages and streamed text don't re-render anything
 * here.
 */
export function TranscriptProviders(props: TranscriptProvidersProps) {
  const { sessionId, projectId, worktreePath, children } = props
  const { command, computer, connected } = useConnection()
  const workspace = useWorkspaceStore()

  const scope = useMemo(
    () => ({ projectId, worktreePath, threadId: sessionId }),
    [projectId, worktreePath, sessionId],
  )
  const openFile = useStableCallback((path: string, explicitLine?: number, named?: string) => {
    const knownAbsolutePaths = collectTurnKnownPaths(workspace.turns(sessionId).turns)
    openFileFromRouteParams(fileOpenRouteParams(path, { ...scope, knownAbsolutePaths, explicitLine, named }))
  })
  // The same name may refer to different files in different turns, so search the files of its own turn first.
  const resolveNames = useStableCallback((names: readonly string[], turnId: string) => {
    const { turns } = workspace.turns(sessionId)
    const ownPaths = new FilePathIndex(turns.find(({ id }) => id === turnId)?.knownAbsolutePaths ?? [])
    return names.map(name => resolveFileMention(name, ownPaths, knownPathsIn(turns)))
  })
  /**
   * Returns whether the name will keep referring to the same file. While a turn is running, it may still create another
   * file with this name.
   */
  const isResolutionFinal = useStableCallback((name: string, turnId: string) => {
    const { turns } = workspace.turns(sessionId)
    const turn = turns.find(({ id }) => id === turnId)
    if (turn?.completedAt !== undefined) return true
    const ownPaths = new FilePathIndex(turn?.knownAbsolutePaths ?? [])
    return ownPaths.has(ownPaths.resolveMention(name)) || knownPathsIn(turns).resolveMention(name) === name
  })
  const openPreview = useOpenDevServerPreview(sessionId)
  const loadVisual = useStableCallback(async (threadId: string, visualId: string) => {
    const { html } = await command('orchestration.getInlineVisual', { threadId, visualId })
    return html ?? null
  })
  const chatTitle = useStableCallback(
    (threadId: string) => workspace.value().sessions.find(({ id }) => id === threadId)?.title,
  )

  const computerId = computer?.id ?? ''
  const createTurnFileCheck = useCallback(
    (turnId: string) => {
      const resolve = async (names: readonly string[]) => {
        // The app shows stored messages before it is connected. Throw an error, so that the file names in them are
        // checked again later.
        if (!connected) throw new Error('not connected')
        const files = resolveNames(names, turnId)
        const reply = await command('project.resolveFiles', {
          projectId,
          ...(worktreePath && { worktreePath }),
          // The names as the agent wrote them, and the path that this phone guesses for each name.
          paths: files.map(({ path, named = path }) => named),
          guesses: files.map(({ path }) => path),
        })
        return reply.paths
      }
      const cacheKey = [computerId, sessionId, turnId].join('\n')
      return createFileCheck(cacheKey, resolve, name => isResolutionFinal(name, turnId))
    },
    [computerId, sessionId, projectId, worktreePath, connected, command, resolveNames, isResolutionFinal],
  )

  return (
    <TranscriptActionsProvider conversationId={sessionId}>
      <TranscriptConversationId value={sessionId}>
        <OutgoingPreviews sessionId={sessionId}>
          <OutboxCancel value={cancelOutgoing}>
            <FileOpener value={openFile}>
              <MarkdownFileScope value={scope}>
                <FileExistenceCheckerContext value={createTurnFileCheck}>
                  <LocalPreviewOpener value={openPreview}>
                    <InlineVisualLoader value={loadVisual}>
                      <ThreadTitleLookup value={chatTitle}>{children}</ThreadTitleLookup>
                    </InlineVisualLoader>
                  </LocalPreviewOpener>
                </FileExistenceCheckerContext>
              </MarkdownFileScope>
            </FileOpener>
          </OutboxCancel>
        </OutgoingPreviews>
      </TranscriptConversationId>
    </TranscriptActionsProvider>
  )
}

function OutgoingPreviews({ sessionId, children }: { sessionId: string; children: ReactNode }) {
  return (
    <LocalAttachmentPreviews value={useOutgoingFilesByTurnId(sessionId)}>{children}</LocalAttachmentPreviews>
  )
}
