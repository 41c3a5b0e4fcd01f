// A server's address, and how it is signed in to.
import { MCP_CONNECTOR_EXAMPLE_URL } from '@tarn/shared/mcpConnectors'
import { type ReactNode, useState } from 'react'
import { useRemote } from '@/features/connection/useRemote'
import { type TextKey, tMaybe, useT } from '@/i18n'
import { OPTIONAL } from '@/i18n/words'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { DrillRow } from '@/ui/choices/DrillRow'
import { FormField } from '@/ui/forms/FormField'
import { PrimaryButton } from '@/ui/forms/PrimaryButton'
import { haptics } from '@/ui/haptics'
import { fromHere } from '@/ui/navigation/fromHere'
import { SettingsChoiceRow } from '@/ui/settings/SettingsKit'
import { PageSheet } from '@/ui/sheets/PageSheet'
import { AppText } from '@/ui/text/AppText'
import { codeOf } from '../appWording'
import { CopyCard } from '../CopyCard'
import { useAppRoutes } from '../useAppRoutes'
import { useApps, useAppsStore } from '../useApps'
import { WaitingForSignIn } from '../WaitingForSignIn'
import type { Adding } from './AddConnectorScreen'
import {
  type ConnectorAuth,
  type CustomConnectorCheck,
  type CustomConnectorForm,
  checkCustomConnector,
  customConnectorDefaultName,
} from './customConnector'

/**
 * Lets the user enter a server's address, choose one of three ways to sign in, and connect. The
 * chosen way decides which extra fields appear, and pressing Connect runs a local check before a
 * request goes out through `adding`. A refusal by the computer can switch the way, so that the
 * form asks for what was missing. While the store has a sign-in pending, the waiting view stands
 * in for the Connect button. The values themselves come from the parent and change through its
 * callback.
 */
const WAYS: readonly (readonly [auth: ConnectorAuth, label: TextKey, hint: TextKey])[] = [
  ['auto', 'Automatic', "No sign-in, or the server's own sign-in page in your browser."],
  ['key', 'API key or token', 'Sent to the server as a bearer token, and kept on your computer.'],
  ['ownApp', 'My own OAuth app', 'For servers that only sign in through an app you registered with them.'],
]

/** By the computer's refusal. */
const WAY_ASKED_FOR = new Map<unknown, ConnectorAuth>([
  ['mcp-connector-api-key-required', 'key'],
  ['mcp-connector-client-required', 'ownApp'],
])

interface ConnectorFormProps {
  form: CustomConnectorForm
  change: (some: Partial<CustomConnectorForm>) => void
  /**
   * Clears the values in the parent. Called here once the store has returned an id, not after a
   * failure.
   */
  empty: () => void
  adding: Adding
  failed: ReactNode
}

export function ConnectorForm({ form, change: onChange, empty, adding, failed }: ConnectorFormProps) {
  const t = useT()
  const store = useAppsStore()
  // The store's pending sign-in, renamed because the prop `adding` is already the handle that
  // sends the form.
  const { adding: signingIn } = useApps()
  const { showItemInstead } = useAppRoutes()
  const setup = useRemote('apps.connectorSetup').data
  // Holds a failed check alone; a form that passes is sent at once and needs no state.
  const [wrong, setWrong] = useState<Extract<CustomConnectorCheck, { ok: false }> | null>(null)
  // A single value, so opening one sheet can't leave the other open.
  const [sheet, setSheet] = useState<'sign-in' | 'terms' | null>(null)

  // Clears the field's error and the failed request's message before passing the edit on, as both
  // were about the earlier values.
  const change = (some: Partial<CustomConnectorForm>) => {
    setWrong(null)
    adding.forgetFailure()
    onChange(some)
  }
  // Gives a text field its value, lock and handler by its key. The computed `[name]` turns typing
  // in the name field into `change({ name: text })`. Fields are locked while a request runs, so
  // that the text can't drift from what was sent.
  const field = (name: Exclude<keyof CustomConnectorForm, 'auth'>) => ({
    value: form[name],
    editable: !adding.busy,
    onChangeText: (text: string) => change({ [name]: text }),
    ...(wrong?.field === name && { error: tMaybe(wrong.reason) }),
  })
  const optional = (label: string) => t(OPTIONAL, { label })
  // True only after the computer has said that its sign-in can't be reached. With `key` selected
  // it is false, so choosing that way enables Connect again, given a URL.
  const isOutOfReach = form.auth !== 'key' && setup?.signInReachable === false

  const connect = () => {
    const check = checkCustomConnector(form)
    // A wrong form stops here: no request is made, and the field named in the result shows the
    // reason.
    if (!check.ok) return setWrong(check)
    // Must come before the `await`: afterwards the user may already be on another page.
    const goOn = fromHere()
    const add = async () => {
      const { id } = await store.addConnector(check.request)
      // No id means that there is no page to open yet. The values stay, and `signingIn` decides
      // what the form shows next.
      if (!id) return
      empty()
      goOn(() => showItemInstead(id))
    }
    void adding.run(add, failure => {
      // The fields that are missing come into sight.
      const auth = WAY_ASKED_FOR.get(codeOf(failure))
      // `mcp-connector-client-required`, for instance, selects `ownApp` and so reveals the client
      // ID and secret. A code that isn't in the map gives `undefined` and changes nothing.
      if (auth) onChange({ auth })
    })
  }

  const way = WAYS.find(([auth]) => auth === form.auth)
  return (
    <>
      <FormField
        label={t('Server URL')}
        keyboardType="url"
        placeholder={MCP_CONNECTOR_EXAMPLE_URL}
        {...field('url')}
      />
      <FormField
        label={optional(t('Name'))}
        placeholder={customConnectorDefaultName(form.url)}
        {...field('name')}
      />
      <ChoiceCard>
        <DrillRow
          label={t('Sign-in')}
          value={way && t(way[1])}
          disabled={adding.busy}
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
            <CopyCard
              title={t('Redirect URL for your OAuth app')}
              spoken={t('Copy redirect URL')}
              text={setup.redirectUrl}
            />
          )}
          <FormField label={t('Client ID')} {...field('clientId')} />
          <FormField secret label={optional(t('Client secret'))} {...field('clientSecret')} />
        </>
      )}
      {isOutOfReach && (
        <AppText variant="secondary" tone="caution">
          {t(
            "If this server asks you to sign in, the sign-in finishes at your computer's own address, which this phone cannot open. Add it from Tarn on your computer instead.",
          )}
        </AppText>
      )}
      {signingIn ? (
        <WaitingForSignIn url={signingIn.url} onCancel={store.cancelAdding} />
      ) : (
        <PrimaryButton
          label={t('Connect')}
          busy={adding.busy}
          disabled={form.url.trim() === '' || isOutOfReach}
          onPress={connect}
        />
      )}
      {failed}
      <ChoiceCard>
        <DrillRow
          label={t('Permissions and terms')}
          onPress={() => {
            haptics.selection()
            setSheet('terms')
          }}
        />
      </ChoiceCard>

      <PageSheet
        open={sheet === 'sign-in'}
        onClose={() => setSheet(null)}
        title={t('Sign-in')}
        testID="connector-auth-sheet"
      >
        <ChoiceCard radio label={t('Sign-in')}>
          {WAYS.map(([auth, label, hint]) => (
            <SettingsChoiceRow
              key={auth}
              label={t(label)}
              hint={t(hint)}
              selected={auth === form.auth}
              onPress={() => {
                haptics.selection()
                // Goes through `change`, not `onChange`, so that an error from the previous way
                // disappears along with it.
                change({ auth })
                setSheet(null)
              }}
            />
          ))}
        </ChoiceCard>
      </PageSheet>
      <PageSheet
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
      </PageSheet>
    </>
  )
}
