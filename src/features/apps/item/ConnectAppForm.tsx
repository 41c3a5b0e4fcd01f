// What the user needs to connect an item: fields for credentials, a sign-in in the browser, or a QR code.
import { refreshIfRefusedAndRethrow } from '@/features/connection/reportRefusal'
import { t, tMaybe, useT } from '@/i18n'
import { OPTIONAL_FIELD_LABEL } from '@/i18n/localizedLabels'
import type { AppDetail, AppItem } from '@/tarn/apps/appsListingTypes'
import { FormField } from '@/ui/forms/FormField'
import { PrimaryButton } from '@/ui/forms/PrimaryButton'
import { LazyRows } from '@/ui/lists/LazyRows'
import { isAdded } from '../appListings'
import { actionLabel } from '../appWording'
import { CopyableTextCard } from '../CopyableTextCard'
import { useApps, useAppsStore } from '../useApps'
import { WaitingForAppSignIn } from '../WaitingForAppSignIn'
import { AppDetailNote } from './AppDetailNote'

/** Entered credentials by field name. They are never stored on the phone. */
export type CredentialValues = Readonly<Record<string, string>>

interface ConnectAppFormProps {
  item: AppItem
  values: CredentialValues
  onValuesChange: (values: CredentialValues) => void
  detail: AppDetail
  isLoadingDetail: boolean
  /** Called when the computer rejects the request, because the item's details may have changed. */
  refreshDetail: () => Promise<void>
  /** Opens the sheet with the QR code. Null for items that aren't connected by QR code. */
  onScan: (() => void) | null
  /** Runs an action. If the action fails, a dialog with this title shows the reason. */
  runAction: (title: string, work: () => Promise<unknown>) => Promise<void>
}

export function ConnectAppForm(props: ConnectAppFormProps) {
  const { item, values, onValuesChange, detail, isLoadingDetail, refreshDetail, onScan, runAction } = props
  const t = useT()
  const store = useAppsStore()
  const { busy: busyItems, waiting } = useApps()

  const signInUrl = waiting.get(item.id)
  // For a connected item that works, this form only renews the QR sign-in, which needs no credentials.
  const fields = isAdded(item) && item.state !== 'attention' ? [] : (detail.fields ?? item.fields ?? [])
  const isIncomplete = fields.some(({ name, required }) => required && !enteredValue(values, name).trim())
  const isSignInUnreachable = detail.signInReachable === false
  const busy = busyItems.has(item.id) || (isLoadingDetail && item.signIn === 'fields' && fields.length === 0)

  const connect = () =>
    runAction(t('Could not connect'), async () => {
      const shownDetail = item.kind === 'plugin' && detail.skills ? detail : undefined
      const { url } = await store
        .connect(item, values, shownDetail)
        .catch(failure => refreshIfRefusedAndRethrow(failure, refreshDetail))
      // Keep the values until the sign-in in the browser is complete: the user may need them again.
      if (!url) onValuesChange({})
    })
  return (
    <>
      {item.requirements && <AppDetailNote caution>{tMaybe(item.requirements)}</AppDetailNote>}
      {isSignInUnreachable && (
        <AppDetailNote caution>
          {t(
            "This sign-in finishes at your computer's own address, which this phone cannot open. Connect it from Tarn on your computer.",
          )}
        </AppDetailNote>
      )}
      {detail.redirectUrl && (
        <CopyableTextCard
          title={t('Redirect URL for your OAuth app')}
          accessibilityLabel={t('Copy redirect URL')}
          text={detail.redirectUrl}
        />
      )}
      <LazyRows>
        {fields.map(({ name, label, description, secret, required }) => (
          <FormField
            key={name}
            label={required ? tMaybe(label) : t(OPTIONAL_FIELD_LABEL, { label: tMaybe(label) })}
            value={enteredValue(values, name)}
            onChangeText={text => onValuesChange({ ...values, [name]: text })}
            editable={!busyItems.has(item.id)}
            secret={secret}
            help={description}
          />
        ))}
      </LazyRows>
      {signInUrl ? (
        <WaitingForAppSignIn url={signInUrl} onCancel={() => store.cancelWaiting(item.id)} />
      ) : (
        <PrimaryButton
          label={onScan ? scanLabel(isAdded(item)) : actionLabel(item)}
          busy={busy}
          disabled={isIncomplete || isSignInUnreachable}
          onPress={onScan ?? (() => void connect())}
        />
      )}
    </>
  )
}

/** Field names come from outside the app. A name such as "constructor" must not return an inherited property. */
const enteredValue = (values: CredentialValues, name: string) =>
  Object.hasOwn(values, name) ? (values[name] ?? '') : ''

const scanLabel = (again: boolean) =>
  again
    ? t({ en: 'Scan QR code to reconnect', zh: '重新扫码授权' })
    : t({ en: 'Scan QR code to connect', zh: '扫码连接' })
