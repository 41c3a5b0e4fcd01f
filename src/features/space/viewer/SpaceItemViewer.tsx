// One item of the space, whatever it is. It fills a screen, or stands in a sheet and pages through what a hub made.
import { useLocalSearchParams } from 'expo-router'
import { useState } from 'react'
import { makeCommandId } from '@/features/connection/thisPhone'
import { useConnection } from '@/features/connection/useConnection'
import { t } from '@/i18n'
import { resolvePageMarkdown } from '@/tarn/space/pageText'
import { reportFailure } from '@/ui/dialogs/dialogQueue'
import { haptics } from '@/ui/haptics'
import type { ItemContent } from '../itemContent'
import { itemOf, type SpaceArtifact } from './currentItem'
import { ItemView } from './ItemView'

const SOURCES = ['page', 'output', 'app'] as const

/** The address names an item and what its opener knows of it. */
export function SpaceItemRoute() {
  const params = useLocalSearchParams<Record<string, string | string[]>>()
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

export interface EmbeddedSpaceItemsProps {
  artifacts: readonly SpaceArtifact[]
  /** Default 0. */
  initialIndex?: number
  /** The chat that pages made of library files name as theirs. */
  sourceThreadId?: string
  onClose: () => void
  onSavedToSpace?: (pageId: string) => void
}

export function EmbeddedSpaceItems(props: EmbeddedSpaceItemsProps) {
  const { artifacts, initialIndex = 0, sourceThreadId, onClose, onSavedToSpace } = props
  const { command } = useConnection()
  const [paged, setPaged] = useState({ of: artifacts, index: initialIndex })
  // Another list begins where the sheet was opened.
  if (paged.of !== artifacts) setPaged({ of: artifacts, index: initialIndex })
  const [savedAs, setSavedAs] = useState<ReadonlyMap<string, string>>(new Map())
  const [saving, setSaving] = useState<ReadonlyMap<string, string>>(new Map())
  const index = Math.min(Math.max(0, paged.index), artifacts.length - 1)
  const artifact = artifacts[index]
  if (!artifact) return null
  const item = itemOf(artifact, savedAs.get(artifact.id))

  const save = async ({ text, page }: ItemContent) => {
    if (saving.has(artifact.id)) return
    // A repeat after a lost answer makes no second page.
    const requestId = makeCommandId()
    setSaving(now => new Map([...now, [artifact.id, requestId]]))
    const content = text ?? (page ? resolvePageMarkdown(page.content, page.richContent) : '')
    try {
      const made = await command('pages.mutate', {
        op: 'create',
        requestId,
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
      setSaving(now => new Map([...now].filter(([id]) => id !== artifact.id)))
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
        onIndex: next => setPaged({ of: artifacts, index: next }),
        saving: saving.has(artifact.id),
        onSave: content => void save(content),
      }}
    />
  )
}
