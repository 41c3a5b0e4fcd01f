// What it takes to connect an item: the values that it asks for, a sign-in in the browser, or a code to scan.
import { refreshIfRefusedAndRethrow } from '@/features/connection/reportRefusal'
import { t, tMaybe, useT } from '@/i18n'
import { OPTIONAL_LABEL } from '@/i18n/words'
import type { AppDetail, AppItem } from '@/tarn/apps/records'
import { FormField } from '@/ui/forms/FormField'
import { PrimaryButton } from '@/ui/forms/PrimaryButton'
import { Rows } from '@/ui/lists/Rows'
import { isAdded } from '../appListings'
import { actionLabel } from '../appWording'
import { CopyableTextCard } from '../CopyableTextCard'
import { useApps, useAppsStore } from '../useApps'
import { WaitingForAppSignIn } from '../WaitingForSignIn'
import { AppDetailNote } from './AppDetailNote'

/** By the names of the fields. Keys are kept nowhere. */
export type CredentialValues = Readonly<Record<string, string>>

interface ConnectAppFormProps {
  item: AppItem
  values: CredentialValues
  onValuesChange: (values: CredentialValues) => void
  detail: AppDetail
  /** The detail is still on its way. */
  isLoadingDetail: boolean
  /** It may be another one by now. */
  refreshDetail: () => Promise<void>
  /** Null for everything that isn't signed in to by a code. */
  onScan: (() => void) | null
  /** Runs the work and tells of its failure under the title. */
  runAction: (title: string, work: () => Promise<unknown>) => Promise<void>
}

export function ConnectAppForm(props: ConnectAppFormProps) {
  const { item, values, onValuesChange, detail, isLoadingDetail, refreshDetail, onScan, runAction } = props
  const t = useT()
  const store = useAppsStore()
  const { busy: busyItems, waiting } = useApps()

  const signInUrl = waiting.get(item.id)
  // One that is there and works is only scanned anew.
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
      // What was typed may be needed again until the sign-in is through.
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
      <Rows>
        {fields.map(({ name, label, description, secret, required }) => (
          <FormField
            key={name}
            label={required ? tMaybe(label) : t(OPTIONAL_LABEL, { label: tMaybe(label) })}
            value={enteredValue(values, name)}
            onChangeText={text => onValuesChange({ ...values, [name]: text })}
            editable={!busyItems.has(item.id)}
            secret={secret}
            help={description}
          />
        ))}
      </Rows>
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

/** A field's name comes from outside, and may be one that every object has. */
const enteredValue = (values: CredentialValues, name: string) =>
  Object.hasOwn(values, name) ? (values[name] ?? '') : ''

const scanLabel = (again: boolean) =>
  again
    ? t({ en: 'Scan QR code to reconnect', zh: '重新扫码授权' })
    : t({ en: 'Scan QR code to connect', zh: '扫码连接' })
