// Form for a plugin marketplace: a repository, and optionally a branch or tag.
import type { ReactNode } from 'react'
import { useT } from '@/i18n'
import { OPTIONAL_FIELD_LABEL } from '@/i18n/localizedLabels'
import { FormField } from '@/ui/forms/FormField'
import { PrimaryButton } from '@/ui/forms/PrimaryButton'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { guardNavigation } from '@/ui/navigation/navigateIfStillOnPage'
import { useAppsStore } from '../useApps'
import type { FormSubmitHandle } from './AddConnectorScreen'

/**
 * Takes a marketplace's source and an optional branch or tag and has the store add it. The typed
 * values live in the parent, so each edit goes up through `change` and comes back in `form`. On
 * success the form is emptied and the screen left; on failure the values stay, and the parent
 * passes down the message to show under the button.
 */
export interface MarketplaceFormValues {
  source: string
  refName: string
}

interface AddMarketplaceFormProps {
  form: MarketplaceFormValues
  change: (changes: Partial<MarketplaceFormValues>) => void
  clearForm: () => void
  submission: FormSubmitHandle
  failureMessage: ReactNode
}

export function AddMarketplaceForm(props: AddMarketplaceFormProps) {
  const { form, clearForm, submission, failureMessage } = props
  const t = useT()
  const store = useAppsStore()
  // Used for both the button and the request: a source of only spaces leaves the button disabled.
  const source = form.source.trim()
  const change = (changes: Partial<MarketplaceFormValues>) => {
    submission.clearFailure()
    props.change(changes)
  }
  const add = () => {
    // Taken at the press, since the request may outlast the user's stay on this page.
    const ifStillHere = guardNavigation()
    return submission.run(async () => {
      // A branch of only spaces becomes `null`, and ` v2 ` becomes `v2`. If this call fails, the
      // two lines below don't run.
      await store.addMarketplace({ source, refName: form.refName.trim() || null })
      clearForm()
      ifStillHere(leaveScreen)
    })
  }
  return (
    <>
      <FormField
        label={t({ en: 'Marketplace source', zh: '市场地址' })}
        value={form.source}
        onChangeText={text => change({ source: text })}
        editable={!submission.busy}
        keyboardType="url"
        placeholder={t({
          en: 'owner/repo or https://github.com/...',
          zh: 'owner/repo 或 https://github.com/...',
        })}
      />
      <FormField
        label={t(OPTIONAL_FIELD_LABEL, { label: t({ en: 'Branch or tag', zh: '分支或标签' }) })}
        value={form.refName}
        onChangeText={text => change({ refName: text })}
        editable={!submission.busy}
        placeholder="main"
      />
      <PrimaryButton
        label={t({ en: 'Add marketplace', zh: '添加插件市场' })}
        busy={submission.busy}
        disabled={source === ''}
        onPress={() => void add()}
      />
      {failureMessage}
    </>
  )
}
