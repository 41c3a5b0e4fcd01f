// What the rows of a chat's transcript need to know of the chat around them.
import { type ReactNode, useCallback, useMemo } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { openFileFromRouteParams } from '@/features/files/browser/openWorkingFile'
import { useOpenDevServerPreview } from '@/features/files/devPreview/useOpenDevServerPreview'
import { FileOpener, LocalPreviewOpener, MarkdownFileScope } from '@/features/markdown/markdownContexts'
import { ThreadTitleLookup } from '@/features/markdown/threads/TranscriptThreadChip'
import { InlineVisualLoader } from '@/features/markdown/visuals/visualSource'
import { OutboxCancel, outgoingContent, useOutgoingFiles } from '@/features/sessions/outgoing'
import { useWorkspaceStore } from '@/features/sessions/useWorkspace'
import {
  CreateFilePathResolverContext,
  LocalAttachmentPreviews,
  TranscriptConversationId,
} from '@/features/transcript/contexts'
import type { Turn } from '@/tarn/conversation/types'
import { fileOpenRouteParams, KnownFilePaths, resolveFileMention } from '@/tarn/files/openTarget'
import { collectTurnKnownPaths } from '@/tarn/files/referencedFiles'
import { memoizePerObject } from '@/tarn/memoizePerObject'
import { useStableCallback } from '@/ui/useStableCallback'
import { TranscriptActionsProvider } from '../TranscriptActionsProvider'
import { createFileCheck } from './createFileCheck'

/** Each turn that comes into view asks. */
const knownPathsIn = memoizePerObject(
  (turns: readonly Turn[]) => new KnownFilePaths(collectTurnKnownPaths(turns)),
)

const cancelOutgoing = (id: string) => outgoingContent.outbox.cancelOutgoing(id)

interface TranscriptProvidersProps {
  sessionId: string
  projectId: string
  worktreePath?: string
  children: ReactNode
}

/** None of these changes with what is said, so nothing here is drawn again for a message or a streamed word. */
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
  // As in the cards of its turn: a later turn may be about a namesake.
  const resolveNames = useStableCallback((names: readonly string[], turnId: string) => {
    const { turns } = workspace.turns(sessionId)
    const ownPaths = new KnownFilePaths(turns.find(({ id }) => id === turnId)?.knownAbsolutePaths ?? [])
    return names.map(name => resolveFileMention(name, ownPaths, knownPathsIn(turns)))
  })
  /** A turn at work may yet make a file of its own where it named that of another one. */
  const isResolutionFinal = useStableCallback((name: string, turnId: string) => {
    const { turns } = workspace.turns(sessionId)
    const turn = turns.find(({ id }) => id === turnId)
    if (turn?.completedAt !== undefined) return true
    const ownPaths = new KnownFilePaths(turn?.knownAbsolutePaths ?? [])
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

  const fingerprint = computer?.id ?? ''
  const createTurnFileCheck = useCallback(
    (turnId: string) => {
      const resolve = async (names: readonly string[]) => {
        // What the phone kept is drawn before the link is open: then its names are asked for again.
        if (!connected) throw new Error('not connected')
        const files = resolveNames(names, turnId)
        const reply = await command('project.resolveFiles', {
          projectId,
          ...(worktreePath && { worktreePath }),
          paths: files.map(({ path, named = path }) => named),
          guesses: files.map(({ path }) => path),
        })
        return reply.paths
      }
      const cacheKey = [fingerprint, sessionId, turnId].join('\n')
      return createFileCheck(cacheKey, resolve, name => isResolutionFinal(name, turnId))
    },
    [fingerprint, sessionId, projectId, worktreePath, connected, command, resolveNames, isResolutionFinal],
  )

  return (
    <TranscriptActionsProvider conversationId={sessionId}>
      <TranscriptConversationId value={sessionId}>
        <OutgoingPreviews sessionId={sessionId}>
          <OutboxCancel value={cancelOutgoing}>
            <FileOpener value={openFile}>
              <MarkdownFileScope value={scope}>
                <CreateFilePathResolverContext value={createTurnFileCheck}>
                  <LocalPreviewOpener value={openPreview}>
                    <InlineVisualLoader value={loadVisual}>
                      <ThreadTitleLookup value={chatTitle}>{children}</ThreadTitleLookup>
                    </InlineVisualLoader>
                  </LocalPreviewOpener>
                </CreateFilePathResolverContext>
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
