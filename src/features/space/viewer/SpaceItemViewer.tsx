// Shows any item in Space, either on its own screen or in a sheet that pages through the items of a hub.
import { useState } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { t } from '@/i18n'
import { resolvePageMarkdown } from '@/tarn/space/pageText'
import { reportFailure } from '@/ui/dialogs/dialogQueue'
import { haptics } from '@/ui/haptics'
import { useAllRouteParams } from '@/ui/navigation/useRouteParams'
import type { SpaceItemContent } from '../itemContent'
import { SpaceItemView } from './SpaceItemView'
import { artifactToViewerItem, type SpaceArtifact } from './spaceViewerItem'

const SOURCES = ['page', 'output', 'app'] as const

/** The route parameters have the item's id and what the previous screen knew about the item. */
export function SpaceItemRoute() {
  const params = useAllRouteParams()
  const firstParam = (name: string) => [params[name]].flat()[0] || undefined
  const artifact: SpaceArtifact = {
    id: firstParam('pageId') ?? '',
    kind: firstParam('kind'),
    title: firstParam('title'),
    sourceType: SOURCES.find(source => source === firstParam('sourceType')),
    outputPath: firstParam('outputPath'),
    workspaceRoot: firstParam('workspaceRoot'),
    threadId: firstParam('threadId'),
    threadTitle: firstParam('threadTitle'),
  }
  return <SpaceItemView key={artifact.id} item={artifactToViewerItem(artifact)} />
}

interface EmbeddedSpaceItemViewerProps {
  artifacts: readonly SpaceArtifact[]
  /** Id of the item to show first. */
  initialId: string
  /** Pages that are created from library files are stored with this chat as their source. */
  sourceThreadId?: string
  onClose: () => void
  onSavedToSpace?: (pageId: string) => void
}

export function EmbeddedSpaceItemViewer(props: EmbeddedSpaceItemViewerProps) {
  const { initialId, sourceThreadId, onClose, onSavedToSpace } = props
  const { command } = useConnection()
  const [selectedId, setSelectedId] = useState(initialId)
  const { artifacts, index } = useArtifactsWithSelected(props.artifacts, selectedId)
  const [savedPageIds, setSavedPageIds] = useState<ReadonlyMap<string, string>>(new Map())
  const [savingIds, setSavingIds] = useState<ReadonlySet<string>>(new Set())
  const artifact = artifacts[index]
  if (!artifact) return null
  const item = artifactToViewerItem(artifact, savedPageIds.get(artifact.id))

  const save = async ({ text, page }: SpaceItemContent) => {
    if (savingIds.has(artifact.id)) return
    setSavingIds(now => new Set([...now, artifact.id]))
    const content = text ?? (page ? resolvePageMarkdown(page.content, page.richContent) : '')
    try {
      const created = await command('pages.mutate', {
        op: 'create',
        title: artifact.title || artifact.id,
        kind: !artifact.kind || artifact.kind === 'file' ? 'page' : artifact.kind,
        content,
        ...(sourceThreadId && { sourceThreadId }),
      })
      setSavedPageIds(now => new Map([...now, [artifact.id, created.page.id]]))
      haptics.success()
      onSavedToSpace?.(created.page.id)
    } catch (failure) {
      reportFailure(t("Couldn't save to Space"), failure)
    } finally {
      setSavingIds(now => new Set([...now].filter(id => id !== artifact.id)))
    }
  }
  return (
    <SpaceItemView
      key={`${item.source}:${item.id}`}
      item={item}
      embedded={{
        onClose,
        index,
        count: artifacts.length,
        onIndexChange: next => setSelectedId(artifacts[next]?.id ?? selectedId),
        saving: savingIds.has(artifact.id),
        onSave: content => void save(content),
      }}
    />
  )
}

/**
 * Agents can add and remove artifacts at any time. The user keeps seeing the selected one: if it is removed, it stays
 * in the returned list until the user selects another one.
 */
function useArtifactsWithSelected(artifacts: readonly SpaceArtifact[], selectedId: string) {
  const [last, setLast] = useState<{ artifact: SpaceArtifact; index: number } | null>(null)
  const index = artifacts.findIndex(({ id }) => id === selectedId)
  const artifact = artifacts[index]
  if (artifact) {
    if (artifact !== last?.artifact || index !== last.index) setLast({ artifact, index })
    return { artifacts, index }
  }
  if (last?.artifact.id !== selectedId) return { artifacts, index: 0 }
  const lastIndex = Math.min(last.index, artifacts.length)
  return { artifacts: artifacts.toSpliced(lastIndex, 0, last.artifact), index: lastIndex }
}
