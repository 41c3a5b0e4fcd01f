// Form for a custom connector: the server's URL and the sign-in method.
import { MCP_CONNECTOR_EXAMPLE_URL } from '@tarn/shared/mcpConnectors'
import { type ReactNode, useState } from 'react'
import { useRemote } from '@/features/connection/useRemote'
import { type TextKey, tMaybe, useT } from '@/i18n'
import { OPTIONAL_FIELD_LABEL } from '@/i18n/localizedLabels'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { DrillRow } from '@/ui/choices/DrillRow'
import { FormField } from '@/ui/forms/FormField'
import { PrimaryButton } from '@/ui/forms/PrimaryButton'
import { haptics } from '@/ui/haptics'
import { guardNavigation } from '@/ui/navigation/navigateIfStillOnPage'
import { SettingsChoiceRow } from '@/ui/settings/SettingsKit'
import { ScrollableSheet } from '@/ui/sheets/ScrollableSheet'
import { AppText } from '@/ui/text/AppText'
import { errorCode } from '../appWording'
import { CopyableTextCard } from '../CopyableTextCard'
import { useApps, useAppsStore } from '../useApps'
import { useAppsNavigationActions } from '../useAppsNavigationActions'
import { WaitingForAppSignIn } from '../WaitingForAppSignIn'
import type { FormSubmitHandle } from './AddConnectorScreen'
import {
  type ConnectorSignInMethod,
  type CustomConnectorCheck,
  type CustomConnectorForm,
  checkCustomConnector,
  customConnectorDefaultName,
} from './customConnectorValidation'

/**
 * Collects the details of a connector, checks them on the phone and then asks the store to add it.
 * The field values and the failure message belong to the parent, while this component keeps just
 * the last validation error and which sheet is open. Adding can end in two ways: the store returns
 * an id and the item's page replaces this one, or it returns none and a pending sign-in takes the
 * place of the Connect button. In the second case the parent's screen notices the new item and
 * leaves the page.
 */
const AUTH_OPTIONS: readonly (readonly [auth: ConnectorSignInMethod, label: TextKey, hint: TextKey])[] = [
  ['auto', 'Automatic', "No sign-in, or the server's own sign-in page in your browser."],
  ['key', 'API key or token', 'Sent to the server as a bearer token, and kept on your computer.'],
  ['ownApp', 'My own OAuth app', 'For servers that only sign in through an app you registered with them.'],
]

/** The sign-in method that a server requires, by the error code of the computer's response. */
const REQUIRED_AUTH_BY_ERROR_CODE = new Map<unknown, ConnectorSignInMethod>([
  ['mcp-connector-api-key-required', 'key'],
  ['mcp-connector-client-required', 'ownApp'],
])

interface AddConnectorFormProps {
  form: CustomConnectorForm
  /**
   * Reports edits to the owner of the values. The component's own `change` wraps it and also
   * removes old errors.
   */
  change: (changes: Partial<CustomConnectorForm>) => void
  clearForm: () => void
  /**
   * Shared with the marketplace tab, so `busy` is also true while that tab's request runs.
   */
  submission: FormSubmitHandle
  failureMessage: ReactNode
}

export function AddConnectorForm({
  form,
  change: onChange,
  clearForm,
  submission,
  failureMessage,
}: AddConnectorFormProps) {
  const t = useT()
  const store = useAppsStore()
  const { adding: signingIn } = useApps()
  const { replaceWithItem } = useAppsNavigationActions()
  // May be undefined, in which case the redirect URL is left out.
  const setup = useRemote('apps.connectorSetup').data
  // The failed result of the last check: the field at fault and the reason. The next edit removes
  // it.
  const [invalidField, setInvalidField] = useState<Extract<CustomConnectorCheck, { ok: false }> | null>(null)
  const [sheet, setSheet] = useState<'sign-in' | 'terms' | null>(null)

  // Edits by the user go through here, because a message about the old values would mislead once
  // they change.
  const change = (changes: Partial<CustomConnectorForm>) => {
    setInvalidField(null)
    submission.clearFailure()
    onChange(changes)
  }
  // Builds the shared props of a text field from its key in the form. The error goes to the field
  // that failed the check: with `invalidField.field` at `'url'`, the URL field gets an `error`,
  // and for the others the spread of `false` adds nothing. `auth` is excluded because it is chosen
  // in a sheet, not typed.
  const field = (name: Exclude<keyof CustomConnectorForm, 'auth'>) => ({
    value: form[name],
    editable: !submission.busy,
    onChangeText: (text: string) => change({ [name]: text }),
    ...(invalidField?.field === name && { error: tMaybe(invalidField.reason) }),
  })
  const optionalLabel = (label: string) => t(OPTIONAL_FIELD_LABEL, { label })
  // A key is entered here and needs no page in the browser, so that method is never blocked.
  // Comparing with `false` keeps `undefined`, while there is no setup data, from counting as
  // unreachable.
  const isSignInUnreachable = form.auth !== 'key' && setup?.signInReachable === false

  const connect = () => {
    const check = checkCustomConnector(form)
    if (!check.ok) return setInvalidField(check)
    // Created before the request, because the user may have left this page by the time the answer
    // arrives.
    const ifStillHere = guardNavigation()
    const add = async () => {
      const { id } = await store.addConnector(check.request)
      // Without an id there is no item to open yet. The form keeps its values, so they are still
      // there if the user cancels the sign-in.
      if (!id) return
      clearForm()
      ifStillHere(() => replaceWithItem(id))
    }
    void submission.run(add, failure => {
      // Select the required method, so that its missing fields are displayed.
      const auth = REQUIRED_AUTH_BY_ERROR_CODE.get(errorCode(failure))
      // Uses `onChange` rather than `change`, as this isn't an edit by the user and the screen is
      // about to set the failure's message. For example, `mcp-connector-api-key-required` selects
      // `key`, which brings up the field for the key. Other codes leave the method as it is.
      if (auth) onChange({ auth })
    })
  }

  const selectedOption = AUTH_OPTIONS.find(([auth]) => auth === form.auth)
  return (
    <>
      <FormField
        label={t('Server URL')}
        keyboardType="url"
        placeholder={MCP_CONNECTOR_EXAMPLE_URL}
        {...field('url')}
      />
      <FormField
        label={optionalLabel(t('Name'))}
        placeholder={customConnectorDefaultName(form.url)}
        {...field('name')}
      />
      <ChoiceCard>
        <DrillRow
          label={t('Sign-in')}
          value={selectedOption && t(selectedOption[1])}
          disabled={submission.busy}
          onPress={() => {
            haptics.selection()
            setSheet('sign-in')
          }}
        />
      </ChoiceCard>
      {form.auth === 'key' && <FormField secret label={t('API key or token')} {...field('apiKey')} />}
      {form.auth === 'ownApp' && (
        <>
          {setup && (
            <CopyableTextCard
              title={t('Redirect URL for your OAuth app')}
              accessibilityLabel={t('Copy redirect URL')}
              text={setup.redirectUrl}
            />
          )}
          <FormField label={t('Client ID')} {...field('clientId')} />
          <FormField secret label={optionalLabel(t('Client secret'))} {...field('clientSecret')} />
        </>
      )}
      {isSignInUnreachable && (
        <AppText variant="secondary" tone="caution">
          {t(
            "If this server asks you to sign in, the sign-in finishes at your computer's own address, which this phone cannot open. Add it from Tarn on your computer instead.",
          )}
        </AppText>
      )}
      {signingIn ? (
        <WaitingForAppSignIn url={signingIn.url} onCancel={store.cancelAdding} />
      ) : (
        <PrimaryButton
          label={t('Connect')}
          busy={submission.busy}
          disabled={form.url.trim() === '' || isSignInUnreachable}
          onPress={connect}
        />
      )}
      {failureMessage}
      <ChoiceCard>
        <DrillRow
          label={t('Permissions and terms')}
          onPress={() => {
            haptics.selection()
            setSheet('terms')
          }}
        />
      </ChoiceCard>

      <ScrollableSheet
        open={sheet === 'sign-in'}
        onClose={() => setSheet(null)}
        title={t('Sign-in')}
        testID="connector-auth-sheet"
      >
        <ChoiceCard radio label={t('Sign-in')}>
          {AUTH_OPTIONS.map(([auth, label, hint]) => (
            <SettingsChoiceRow
              key={auth}
              label={t(label)}
              hint={t(hint)}
              selected={auth === form.auth}
              onPress={() => {
                haptics.selection()
                // Passes on `auth` alone, so what was typed for another method isn't cleared here.
                change({ auth })
                setSheet(null)
              }}
            />
          ))}
        </ChoiceCard>
      </ScrollableSheet>
      <ScrollableSheet
        open={sheet === 'terms'}
        onClose={() => setSheet(null)}
        title={t('Permissions and terms')}
        testID="connector-terms-sheet"
      >
        <AppText tone="inkSecondary">
          {t(
            'When an agent uses a connector, its request goes to that server and the answer goes to the AI provider running the chat. Only add servers you trust. Your key or sign-in stays on your computer.',
          )}
        </AppText>
      </ScrollableSheet>
    </>
  )
}
