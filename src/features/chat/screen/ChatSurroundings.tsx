// What the rows of a chat's transcript need to know of the chat around them.
import { type ReactNode, useCallback, useMemo } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { openNamedFile } from '@/features/files/browser/openWorkingFile'
import { useOpenPreview } from '@/features/files/devPreview/useOpenPreview'
import { FileOpener, LocalPreviewOpener, MarkdownFileScope } from '@/features/markdown/contexts'
import { ThreadTitleLookup } from '@/features/markdown/threads/TranscriptThreadChip'
import { InlineVisualLoader } from '@/features/markdown/visuals/visualSource'
import { OutboxCancel, outgoing, useOutgoingFiles } from '@/features/sessions/outgoing'
import { useWorkspaceStore } from '@/features/sessions/useWorkspace'
import {
  FileCheckOfTurn,
  LocalAttachmentPreviews,
  TranscriptConversationId,
} from '@/features/transcript/contexts'
import type { Turn } from '@/tarn/conversation/types'
import { collectTurnKnownPaths } from '@/tarn/files/mentions'
import { fileNamed, fileOpenRouteParams, KnownPaths } from '@/tarn/files/openTarget'
import { oncePer } from '@/tarn/once'
import { useStableCallback } from '@/ui/useStableCallback'
import { TranscriptActionsProvider } from '../TranscriptActionsProvider'
import { createFileCheck } from './fileCheck'

/** Each turn that comes into view asks. */
const knownIn = oncePer((turns: readonly Turn[]) => new KnownPaths(collectTurnKnownPaths(turns)))

/**
 * Defined outside the component, so the context value is the same function in every render.
 */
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

  // A new object in each render would make all readers of the scope's context render again. The
  // memo depends on three strings, so it changes only with the chat, its project or its worktree.
  const scope = useMemo(
    () => ({ projectId, worktreePath, threadId: sessionId }),
    [projectId, worktreePath, sessionId],
  )
  const openFile = useStableCallback((path: string, explicitLine?: number, named?: string) => {
    // The turns are read when a file is opened, not during render. So the newest paths count, and
    // the component needs no subscription to the turns.
    const knownAbsolutePaths = collectTurnKnownPaths(workspace.turns(sessionId).turns)
    openNamedFile(fileOpenRouteParams(path, { ...scope, knownAbsolutePaths, explicitLine, named }))
  })
  // As in the cards of its turn: a later turn may be about a namesake.
  const filesNamed = useStableCallback((names: readonly string[], turnId: string) => {
    // The turn's own paths are passed first and those of the whole chat second. With an unknown
    // `turnId` the first set is empty. The result has one entry for each name, in the same order,
    // which the request to the computer relies on.
    const { turns } = workspace.turns(sessionId)
    const own = new KnownPaths(turns.find(({ id }) => id === turnId)?.knownAbsolutePaths ?? [])
    return names.map(name => fileNamed(name, own, knownIn(turns)))
  })
  /** A turn at work may yet make a file of its own where it named that of another one. */
  const isSettled = useStableCallback((name: string, turnId: string) => {
    const { turns } = workspace.turns(sessionId)
    const turn = turns.find(({ id }) => id === turnId)
    // A completed turn settles all its names at once. Before that, a name is settled only if the
    // turn's own paths contain it, or if the chat's paths resolve it to exactly itself. A turn
    // that isn't found counts as unfinished.
    if (turn?.completedAt !== undefined) return true
    const own = new KnownPaths(turn?.knownAbsolutePaths ?? [])
    return own.has(own.resolve(name)) || knownIn(turns).resolve(name) === name
  })
  const openPreview = useOpenPreview(sessionId)
  // The thread comes from the caller, so it needn't be this chat. A reply without `html` gives
  // null, while a failed command rejects.
  const loadVisual = useStableCallback(async (threadId: string, visualId: string) => {
    const { html } = await command('orchestration.getInlineVisual', { threadId, visualId })
    return html ?? null
  })
  // Looks the title up at the time of the call and gives undefined for a thread that isn't in the
  // list.
  const titleOf = useStableCallback(
    (threadId: string) => workspace.value().sessions.find(({ id }) => id === threadId)?.title,
  )

  const fingerprint = computer?.id ?? ''
  // Unlike the stable callbacks above, this one must change its identity when `connected` or the
  // computer changes. The new context value is what makes the rows ask again; with a stable
  // function, names that failed while offline would get no new try.
  const checkOfTurn = useCallback(
    (turnId: string) => {
      const resolve = async (names: readonly string[]) => {
        // What the phone kept is drawn before the link is open: then its names are asked for again.
        if (!connected) throw new Error('not connected')
        // An entry has a `path` and sometimes `named`, which falls back to `path`. For example, {
        // path: '/shop/src/b.ts', named: 'b.ts' } sends 'b.ts' in `paths` and '/shop/src/b.ts' in
        // `guesses`; without `named`, both lists get the path. The two lists must stay parallel.
        const files = filesNamed(names, turnId)
        const reply = await command('project.resolveFiles', {
          projectId,
          ...(worktreePath && { worktreePath }),
          paths: files.map(({ path, named = path }) => named),
          guesses: files.map(({ path }) => path),
        })
        return reply.paths
      }
      // The computer is part of the key, so the same chat and turn on another computer count as a
      // different place.
      const place = [fingerprint, sessionId, turnId].join('\n')
      return createFileCheck(place, resolve, name => isSettled(name, turnId))
    },
    [fingerprint, sessionId, projectId, worktreePath, connected, command, filesNamed, isSettled],
  )

  // `children` is passed through as it came, so when only this component renders again, React
  // redraws just the rows that read a changed context.
  return (
    <TranscriptActionsProvider conversationId={sessionId}>
      <TranscriptConversationId value={sessionId}>
        <OutgoingPreviews sessionId={sessionId}>
          <OutboxCancel value={cancelOutgoing}>
            <FileOpener value={openFile}>
              <MarkdownFileScope value={scope}>
                <FileCheckOfTurn value={checkOfTurn}>
                  <LocalPreviewOpener value={openPreview}>
                    <InlineVisualLoader value={loadVisual}>
                      <ThreadTitleLookup value={titleOf}>{children}</ThreadTitleLookup>
                    </InlineVisualLoader>
                  </LocalPreviewOpener>
                </FileCheckOfTurn>
              </MarkdownFileScope>
            </FileOpener>
          </OutboxCancel>
        </OutgoingPreviews>
      </TranscriptConversationId>
    </TranscriptActionsProvider>
  )
}

/**
 * A component of its own, so that a change in the outgoing files renders only this provider and
 * the readers of its context, not all of the surroundings.
 */
function OutgoingPreviews({ sessionId, children }: { sessionId: string; children: ReactNode }) {
  return <LocalAttachmentPreviews value={useOutgoingFiles(sessionId)}>{children}</LocalAttachmentPreviews>
}
