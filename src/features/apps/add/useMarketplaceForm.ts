// Stores the form for a new plugin marketplace as a draft until the marketplace is added. An address that contains a
// password or a token is never stored, only held in memory while the page is open.
import { useState } from 'react'
import { useFormDraft } from '@/features/sessions/formDrafts'
import { hasSecretInUrl } from '@/tarn/apps/webUrls'
import { optional, record, text } from '@/tarn/shapes/shapes'
import type { MarketplaceFormValues } from './AddMarketplaceForm'

const marketplaceDraftShape = record({ source: optional(text), refName: optional(text) })
const EMPTY_MARKETPLACE: MarketplaceFormValues = { source: '', refName: '' }

export function useMarketplaceForm() {
  const draft = useFormDraft('new marketplace', marketplaceDraftShape, EMPTY_MARKETPLACE)
  const [secretSource, setSecretSource] = useState<string | null>(null)
  const form: MarketplaceFormValues = {
    ...draft.form,
    ...(secretSource !== null && { source: secretSource }),
  }
  return {
    form,
    change(changes: Partial<MarketplaceFormValues>) {
      const next = { ...form, ...changes }
      const isSourceSecret = hasSecretInUrl(next.source)
      setSecretSource(isSourceSecret ? next.source : null)
      draft.change(isSourceSecret ? { ...next, source: '' } : next)
    },
    clearForm() {
      setSecretSource(null)
      draft.removeSent(draft.form)
    },
  }
}
