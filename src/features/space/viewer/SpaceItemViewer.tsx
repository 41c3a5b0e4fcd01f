// One item of the space, whatever it is. It fills a screen, or stands in a sheet and pages through what a hub made.
import { useState } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { t } from '@/i18n'
import { resolvePageMarkdown } from '@/tarn/space/pageText'
import { reportFailure } from '@/ui/dialogs/dialogQueue'
import { haptics } from '@/ui/haptics'
import { useAllAddressParams } from '@/ui/navigation/useAddressParams'
import type { ItemContent } from '../itemContent'
import { itemOf, type SpaceArtifact } from './currentItem'
import { ItemView } from './ItemView'

const SOURCES = ['page', 'output', 'app'] as const

/** The address names an item and what its opener knows of it. */
export function SpaceItemRoute() {
  const params = useAllAddressParams()
  const first = (name: string) => [params[name]].flat()[0] || undefined
  const named: SpaceArtifact = {
    id: first('pageId') ?? '',
    kind: first('kind'),
    title: first('title'),
    sourceType: SOURCES.find(source => source === first('sourceType')),
    outputPath: first('outputPath'),
    workspaceRoot: first('workspaceRoot'),
    threadId: first('threadId'),
    threadTitle: first('threadTitle'),
  }
  return <ItemView key={named.id} item={itemOf(named)} />
}

interface EmbeddedSpaceItemsProps {
  artifacts: readonly SpaceArtifact[]
  /** The one that is shown first. */
  initialId: string
  /** The chat that pages made of library files name as theirs. */
  sourceThreadId?: string
  onClose: () => void
  onSavedToSpace?: (pageId: string) => void
}

export function EmbeddedSpaceItems(props: EmbeddedSpaceItemsProps) {
  const { artifacts, initialId, sourceThreadId, onClose, onSavedToSpace } = props
  const { command } = useConnection()
  // Agents add to the list while somebody reads: what is shown stays, wherever it now stands.
  const [shown, setShown] = useState({ id: initialId, index: 0 })
  const place = artifacts.findIndex(({ id }) => id === shown.id)
  if (place >= 0 && place !== shown.index) setShown({ id: shown.id, index: place })
  const [savedAs, setSavedAs] = useState<ReadonlyMap<string, string>>(new Map())
  const [saving, setSaving] = useState<ReadonlySet<string>>(new Set())
  const index = place >= 0 ? place : Math.min(shown.index, artifacts.length - 1)
  const artifact = artifacts[index]
  if (!artifact) return null
  const item = itemOf(artifact, savedAs.get(artifact.id))

  const save = async ({ text, page }: ItemContent) => {
    if (saving.has(artifact.id)) return
    setSaving(now => new Set([...now, artifact.id]))
    const content = text ?? (page ? resolvePageMarkdown(page.content, page.richContent) : '')
    try {
      const made = await command('pages.mutate', {
        op: 'create',
        title: artifact.title || artifact.id,
        kind: !artifact.kind || artifact.kind === 'file' ? 'page' : artifact.kind,
        content,
        ...(sourceThreadId && { sourceThreadId }),
      })
      setSavedAs(now => new Map([...now, [artifact.id, made.page.id]]))
      haptics.success()
      onSavedToSpace?.(made.page.id)
    } catch (failure) {
      reportFailure(t("Couldn't save to Space"), failure)
    } finally {
      setSaving(now => new Set([...now].filter(id => id !== artifact.id)))
    }
  }
  return (
    <ItemView
      key={`${item.source}:${item.id}`}
      item={item}
      embedded={{
        onClose,
        index,
        count: artifacts.length,
        onIndex: next => setShown({ id: artifacts[next]?.id ?? '', index: next }),
        saving: saving.has(artifact.id),
        onSave: content => void save(content),
      }}
    />
  )
}
