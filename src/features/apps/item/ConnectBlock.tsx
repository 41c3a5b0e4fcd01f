// What it takes to connect an item: the values that it asks for, a sign-in in the browser, or a code to scan.
import { failAfterReading } from '@/features/connection/reportRefusal'
import { t, tMaybe, useT } from '@/i18n'
import { OPTIONAL } from '@/i18n/words'
import type { AppDetail, AppItem } from '@/tarn/apps/records'
import { FormField } from '@/ui/forms/FormField'
import { PrimaryButton } from '@/ui/forms/PrimaryButton'
import { Rows } from '@/ui/lists/Rows'
import { isAdded } from '../appListings'
import { actionLabel } from '../appWording'
import { CopyCard } from '../CopyCard'
import { useApps, useAppsStore } from '../useApps'
import { WaitingForSignIn } from '../WaitingForSignIn'
import { Remark } from './Remark'

/** By the names of the fields. Keys are kept nowhere. */
export type TypedValues = Readonly<Record<string, string>>

interface ConnectBlockProps {
  item: AppItem
  values: TypedValues
  onValues: (values: TypedValues) => void
  detail: AppDetail
  /** The detail is still on its way. */
  stale: boolean
  /** It may be another one by now. */
  onStale: () => Promise<void>
  /** Null for everything that isn't signed in to by a code. */
  onScan: (() => void) | null
  /** Runs the work and tells of its failure under the title. */
  onAttempt: (title: string, work: () => Promise<unknown>) => Promise<void>
}

export function ConnectBlock(props: ConnectBlockProps) {
  const { item, values, onValues, detail, stale, onStale, onScan, onAttempt } = props
  const t = useT()
  const store = useAppsStore()
  const { busy: busyItems, waiting } = useApps()

  const waitingAt = waiting.get(item.id)
  // One that is there and works is only scanned anew.
  const fields = isAdded(item) && item.state !== 'attention' ? [] : (detail.fields ?? item.fields ?? [])
  const isMissing = fields.some(({ name, required }) => required && !typedValue(values, name).trim())
  const isOutOfReach = detail.signInReachable === false
  const busy = busyItems.has(item.id) || (stale && item.signIn === 'fields' && fields.length === 0)

  const connect = () =>
    onAttempt(t('Could not connect'), async () => {
      const seen = item.kind === 'plugin' && detail.skills ? detail : undefined
      const { url } = await store
        .connect(item, values, seen)
        .catch(failure => failAfterReading(failure, onStale))
      // What was typed may be needed again until the sign-in is through.
      if (!url) onValues({})
    })
  return (
    <>
      {item.requirements && <Remark caution>{tMaybe(item.requirements)}</Remark>}
      {isOutOfReach && (
        <Remark caution>
          {t(
            "This sign-in finishes at your computer's own address, which this phone cannot open. Connect it from Tarn on your computer.",
          )}
        </Remark>
      )}
      {detail.redirectUrl && (
        <CopyCard
          title={t('Redirect URL for your OAuth app')}
          spoken={t('Copy redirect URL')}
          text={detail.redirectUrl}
        />
      )}
      <Rows>
        {fields.map(({ name, label, description, secret, required }) => (
          <FormField
            key={name}
            label={required ? tMaybe(label) : t(OPTIONAL, { label: tMaybe(label) })}
            value={typedValue(values, name)}
            onChangeText={text => onValues({ ...values, [name]: text })}
            editable={!busyItems.has(item.id)}
            secret={secret}
            help={description}
          />
        ))}
      </Rows>
      {waitingAt ? (
        <WaitingForSignIn url={waitingAt} onCancel={() => store.cancelWaiting(item.id)} />
      ) : (
        <PrimaryButton
          label={onScan ? scanLabel(isAdded(item)) : actionLabel(item)}
          busy={busy}
          disabled={isMissing || isOutOfReach}
          onPress={onScan ?? (() => void connect())}
        />
      )}
    </>
  )
}

/** A field's name comes from outside, and may be one that every object has. */
const typedValue = (values: TypedValues, name: string) =>
  Object.hasOwn(values, name) ? (values[name] ?? '') : ''

const scanLabel = (again: boolean) =>
  again
    ? t({ en: 'Scan QR code to reconnect', zh: '重新扫码授权' })
    : t({ en: 'Scan QR code to connect', zh: '扫码连接' })
