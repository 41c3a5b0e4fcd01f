// What is typed of a connector stays until it is added, but for its secrets: those are held as long as the page is there.
import { splitMcpConnectorUrlApiKey } from '@tarn/shared/mcpConnectors'
import { useState } from 'react'
import { useKeptForm } from '@/features/sessions/keptForms'
import { oneOf, optional, record, text } from '@/tarn/shapes/shapes'
import { type CustomConnectorForm, EMPTY_CUSTOM_CONNECTOR } from './customConnector'

type Secrets = Pick<CustomConnectorForm, 'apiKey' | 'clientSecret'>

const shape = record({
  url: optional(text),
  name: optional(text),
  auth: optional(oneOf('auto', 'key', 'ownApp')),
  clientId: optional(text),
})

/** Some servers take their key in the address. */
function holdsKey(url: string): boolean {
  try {
    return new URL(url).password !== '' || splitMcpConnectorUrlApiKey(url).apiKey !== null
  } catch {
    return false
  }
}

export function useConnectorForm() {
  const kept = useKeptForm<Omit<CustomConnectorForm, keyof Secrets>>(
    'new connector',
    shape,
    EMPTY_CUSTOM_CONNECTOR,
  )
  const [secrets, setSecrets] = useState<Secrets & { url?: string }>({ apiKey: '', clientSecret: '' })
  const form: CustomConnectorForm = { ...kept.form, ...secrets }
  return {
    form,
    change(some: Partial<CustomConnectorForm>) {
      const { apiKey, clientSecret, url, ...others } = { ...form, ...some }
      const isSecret = holdsKey(url)
      setSecrets({ apiKey, clientSecret, ...(isSecret && { url }) })
      kept.change({ ...others, url: isSecret ? '' : url })
    },
    empty() {
      setSecrets({ apiKey: '', clientSecret: '' })
      kept.takeSent(kept.form)
    },
  }
}
