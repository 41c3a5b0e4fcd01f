// Stores the form for a new connector as a draft until the connector is added. Secrets are never stored, only held in
// memory while the page is open.
import { useState } from 'react'
import { useFormDraft } from '@/features/sessions/formDrafts'
import { hasSecretInUrl } from '@/tarn/apps/webUrls'
import { oneOf, optional, record, text } from '@/tarn/shapes/shapes'
import { type CustomConnectorForm, EMPTY_CUSTOM_CONNECTOR } from './customConnectorValidation'

type Secrets = Pick<CustomConnectorForm, 'apiKey' | 'clientSecret'>

const connectorDraftShape = record({
  url: optional(text),
  name: optional(text),
  auth: optional(oneOf('auto', 'key', 'ownApp')),
  clientId: optional(text),
})

export function useCustomConnectorForm() {
  const draft = useFormDraft<Omit<CustomConnectorForm, keyof Secrets>>(
    'new connector',
    connectorDraftShape,
    EMPTY_CUSTOM_CONNECTOR,
  )
  const [secrets, setSecrets] = useState<Secrets & { url?: string }>({ apiKey: '', clientSecret: '' })
  const form: CustomConnectorForm = { ...draft.form, ...secrets }
  return {
    form,
    change(changes: Partial<CustomConnectorForm>) {
      const { apiKey, clientSecret, url, ...nonSecretFields } = { ...form, ...changes }
      const isUrlSecret = hasSecretInUrl(url)
      setSecrets({ apiKey, clientSecret, ...(isUrlSecret && { url }) })
      draft.change({ ...nonSecretFields, url: isUrlSecret ? '' : url })
    },
    clearForm() {
      setSecrets({ apiKey: '', clientSecret: '' })
      draft.removeSent(draft.form)
    },
  }
}
