// The place that plugins come from: a repository, and which branch or tag of it.
import type { ReactNode } from 'react'
import { useT } from '@/i18n'
import { OPTIONAL } from '@/i18n/words'
import { FormField } from '@/ui/forms/FormField'
import { PrimaryButton } from '@/ui/forms/PrimaryButton'
import { fromHere } from '@/ui/navigation/fromHere'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { useAppsStore } from '../useApps'
import type { Adding } from './AddConnectorScreen'

export interface NewMarketplace {
  source: string
  refName: string
}

interface MarketplaceFormProps {
  form: NewMarketplace
  change: (some: Partial<NewMarketplace>) => void
  takeSent: (sent: NewMarketplace) => void
  adding: Adding
  failed: ReactNode
}

export function MarketplaceForm(props: MarketplaceFormProps) {
  const { form, takeSent, adding, failed } = props
  const t = useT()
  const store = useAppsStore()
  const source = form.source.trim()
  const change = (some: Partial<NewMarketplace>) => {
    adding.forgetFailure()
    props.change(some)
  }
  const add = () => {
    const goOn = fromHere()
    return adding.run(async () => {
      await store.addMarketplace({ source, refName: form.refName.trim() || null })
      takeSent(form)
      goOn(leaveScreen)
    })
  }
  return (
    <>
      <FormField
        label={t({ en: 'Marketplace source', zh: '市场地址' })}
        value={form.source}
        onChangeText={text => change({ source: text })}
        editable={!adding.busy}
        keyboardType="url"
        placeholder={t({
          en: 'owner/repo or https://github.com/...',
          zh: 'owner/repo 或 https://github.com/...',
        })}
      />
      <FormField
        label={t(OPTIONAL, { label: t({ en: 'Branch or tag', zh: '分支或标签' }) })}
        value={form.refName}
        onChangeText={text => change({ refName: text })}
        editable={!adding.busy}
        placeholder="main"
      />
      <PrimaryButton
        label={t({ en: 'Add marketplace', zh: '添加插件市场' })}
        busy={adding.busy}
        disabled={source === ''}
        onPress={() => void add()}
      />
      {failed}
    </>
  )
}
