// Sheet in which the user signs the computer in to a service by scanning a QR code. It never closes itself: its parent
// has to set `target` to null.
import { useEffect, useMemo, useState, useSyncExternalStore } from 'react'
import { ActivityIndicator, View } from 'react-native'
import { useConnection } from '@/features/connection/useConnection'
import { t, useT } from '@/i18n'
import type { ServicePluginAuthStatus } from '@/tarn/apps/appResponseShapes'
import { systemClock } from '@/tarn/clock'
import { AppIcon } from '@/ui/artwork/AppIcon'
import { TarnMark } from '@/ui/artwork/TarnMark'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { PillButton } from '@/ui/forms/PillButton'
import { PrimaryButton } from '@/ui/forms/PrimaryButton'
import { haptics } from '@/ui/haptics'
import { ScrollableSheet } from '@/ui/sheets/ScrollableSheet'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centeredTextStyles'
import { centeredSquareStyle, RADIUS_CURVE, radii, space, themedStyles, useColors } from '@/ui/theme/theme'
import { useOneAtATime } from '@/ui/useOneAtATime'
import { useStableCallback } from '@/ui/useStableCallback'
import { failureText } from '../appWording'
import { openOutsideApp } from '../openOutsideApp'
import { QrCodeSignIn } from './qrSignIn'
import { isSignedInToService, type ServicePluginQrTarget } from './qrSignInTarget'
import { ServiceSignInQrCode } from './ServiceSignInQrCode'

/**
 * `authStatus` comes from the parent and is not refreshed by the sheet. After a login or logout,
 * the parent has to pass a new value for the page to change.
 */
interface ServicePluginQrSheetProps {
  /** Null while the sheet is closed. */
  target: ServicePluginQrTarget | null
  /** The computer's current sign-in status, if known. */
  authStatus?: ServicePluginAuthStatus | null
  onClose: () => void
  /**
   * Also called without any scan if the computer answers the first request with `connected`. The
   * sign-in object changes no state at that point, so the page stays on its last phase until the
   * parent closes the sheet.
   */
  onConnected: () => void
  /**
   * Called only after the logout command has succeeded.
   */
  onLoggedOut?: () => void
}

/**
 * Creates one `QrCodeSignIn` per service and hands it to `SignInPage`, which starts it and shows
 * its state. Opening the sheet requests nothing yet: the first command is sent when the user
 * presses the button.
 */
export function ServicePluginQrSheet({ target, onClose, onConnected, ...rest }: ServicePluginQrSheetProps) {
  const t = useT()
  const { command } = useConnection()
  // Kept outside the parent's control, because this callback is a dependency of the memo below: if
  // its identity changed, a new sign-in would replace the one whose code is being scanned.
  const handleConnected = useStableCallback(() => {
    haptics.success()
    onConnected()
  })
  const pluginId = target?.pluginId
  const name = target?.name
  // Depends on the id and name rather than on `target`, so a parent that passes an equal target in
  // a new object doesn't interrupt a running sign-in. With a null target there is no sign-in at
  // all.
  const signIn = useMemo(
    () =>
      pluginId && name
        ? new QrCodeSignIn({
            command,
            clock: systemClock,
            service: { pluginId, name },
            onConnected: handleConnected,
          })
        : null,
    [command, pluginId, name, handleConnected],
  )
  // Runs when the sheet closes, the service changes or the component unmounts. `stop` clears the
  // timer and also makes a response that is still on its way count as outdated, so `onConnected`
  // can't fire for a closed sheet.
  useEffect(() => () => signIn?.stop(), [signIn])
  return (
    <ScrollableSheet
      open={target !== null}
      onClose={onClose}
      title={name ? t({ en: 'Connect {name}', zh: '连接 {name}' }, { name }) : ''}
      maxHeight="88%"
      testID="service-qr-sheet"
    >
      {target && signIn && <SignInPage target={target} signIn={signIn} {...rest} />}
    </ScrollableSheet>
  )
}

/**
 * The parent renders the page only when both `target` and `signIn` exist, so neither can be null
 * here.
 */
interface SignInPageProps extends Pick<ServicePluginQrSheetProps, 'authStatus' | 'onLoggedOut'> {
  target: ServicePluginQrTarget
  signIn: QrCodeSignIn
}

/**
 * The phase decides the content: `pending` shows the code alone, and every other phase shows the
 * consent text with one main button. `loading` replaces that button with an inactive one, while
 * `expired` and `failed` add their message and offer a new code.
 */
function SignInPage({ target, signIn, authStatus, onLoggedOut }: SignInPageProps) {
  const { name, item } = target
  const styles = useStyles()
  // Works because `QrCodeSignIn` replaces its state object on each change and never mutates it.
  // `snapshot` returns the same object between changes, as React requires to avoid rendering in a
  // loop.
  const state = useSyncExternalStore(signIn.subscribe, signIn.snapshot, signIn.snapshot)
  const { phase, message } = state
  // A login that needs renewal counts as not signed in, so the page then offers to connect and
  // hides the logout button.
  const isSignedIn = isSignedInToService(authStatus)
  // The main button passes `force` as `isSignedIn || phase !== 'intro'`. A first attempt without a
  // login passes false, so a computer that is already signed in can simply report success. With a
  // known login, or after `expired` or `failed`, it passes true, since the user is asking for a
  // new code.
  return (
    <>
      <View aria-hidden style={styles.brands}>
        <View style={styles.mark}>
          <TarnMark size={28} />
        </View>
        <View style={styles.dots}>
          {[0, 1, 2].map(dot => (
            <View key={dot} style={styles.dot} />
          ))}
        </View>
        <AppIcon item={item} size={48} />
      </View>
      {phase === 'pending' ? (
        <ServiceSignInQrCode serviceName={name} state={state} onRefresh={() => void signIn.begin(true)} />
      ) : (
        <>
          {isSignedIn && authStatus && <SignedInCard name={name} expiresAt={authStatus.expiresAt} />}
          <ConsentCard target={target} />
          {message && (
            <AppText variant="secondary" tone="danger" aria-live="polite" style={CENTERED_TEXT}>
              {message}
            </AppText>
          )}
          {phase === 'loading' ? (
            <PreparingCodeButton name={name} />
          ) : (
            <PrimaryButton
              label={
                phase === 'expired' || phase === 'failed'
                  ? t({ en: 'Generate a new QR code', zh: '重新生成二维码' })
                  : isSignedIn
                    ? t({ en: 'Refresh QR sign-in', zh: '重新扫码授权' })
                    : t({ en: 'Scan QR code to connect', zh: '扫码连接' })
              }
              onPress={() => void signIn.begin(isSignedIn || phase !== 'intro')}
            />
          )}
          {isSignedIn && <LogOutButton target={target} onLoggedOut={onLoggedOut} />}
        </>
      )}
    </>
  )
}

/**
 * `expiresAt` is inserted into the text exactly as the computer sent it, without date formatting.
 * Without it, the shorter sentence is used.
 */
function SignedInCard({ name, expiresAt }: { name: string; expiresAt?: string }) {
  return (
    <ChoiceCard>
      <TitledText
        title={t({ en: 'Authorization status', zh: '当前登录状态' })}
        text={
          expiresAt
            ? t(
                {
                  en: 'Signed in to {name} (expires {expiresAt})',
                  zh: '已授权登录 {name}（有效期至 {expiresAt}）',
                },
                { name, expiresAt },
              )
            : t({ en: 'Signed in to {name}.', zh: '已授权登录 {name}。' }, { name })
        }
      />
    </ChoiceCard>
  )
}

/**
 * Stays visible until a code is shown, so the user can read it before scanning. The link appears
 * only if the service has a documentation URL.
 */
function ConsentCard({ target: { name, docsUrl } }: { target: ServicePluginQrTarget }) {
  return (
    <ChoiceCard>
      <TitledText
        title={t({ en: "You're in control", zh: '由你掌控' })}
        text={t(
          {
            en: 'Agents get only the access {name} grants Tarn, and you can disconnect it anytime.',
            zh: '智能体仅能使用 {name} 授予 Tarn 的权限，你可随时在此断开或退出登录。',
          },
          { name },
        )}
      />
      <TitledText
        title={t({ en: 'Official tool runs locally', zh: '官方工具在本地运行' })}
        text={t(
          {
            en: "Tarn installs {name}'s official command-line tool locally and keeps your authorization credentials on this computer.",
            zh: 'Tarn 会在你的电脑本地安装 {name} 官方命令行工具，授权凭证仅保留在本地电脑上。',
          },
          { name },
        )}
      />
      <TitledText
        title={t({ en: 'Data shared with this plugin', zh: '与该插件共享的数据' })}
        text={t(
          {
            en: 'Actions you ask an agent to run go directly to {name} using your scanned authorization, and answers go to the AI provider running the chat.',
            zh: '你让智能体执行的操作会通过扫码授权直接发送至 {name}，返回结果会提交给当前对话的 AI 模型处理。',
          },
          { name },
        )}
        link={docsUrl ? { label: t({ en: 'Learn more', zh: '了解更多' }), url: docsUrl } : undefined}
      />
    </ChoiceCard>
  )
}

interface TitledTextProps {
  title: string
  text: string
  link?: { label: string; url: string }
}

/**
 * The link is nested inside the text, so it continues the last sentence and wraps with it instead
 * of taking its own row. `openOutsideApp` shows its own dialog on failure, which is why its
 * promise can be ignored.
 */
function TitledText({ title, text, link }: TitledTextProps) {
  return (
    <View style={{ padding: space.xl, gap: space.xs }}>
      <AppText variant="uiMedium" tone="ink">
        {title}
      </AppText>
      <AppText variant="secondary" tone="inkSecondary">
        {text}
        {link && ' '}
        {link && (
          <AppText
            variant="secondary"
            tone="accent"
            role="link"
            onPress={() => void openOutsideApp(link.url)}
          >
            {link.label}
          </AppText>
        )}
      </AppText>
    </View>
  )
}

/**
 * A plain view without a press handler, so a second request can't be started from here while the
 * first is running. The role and `aria` attributes still present it to screen readers as a busy,
 * disabled button.
 */
function PreparingCodeButton({ name }: { name: string }) {
  const styles = useStyles()
  const { paper } = useColors()
  return (
    <View role="button" aria-busy aria-disabled style={styles.preparing}>
      <ActivityIndicator aria-hidden size="small" color={paper} />
      <AppText variant="heading" tone="paper">
        {t({ en: 'Preparing {name} QR code…', zh: '正在生成 {name} 二维码…' }, { name })}
      </AppText>
    </View>
  )
}

interface LogOutButtonProps extends Pick<ServicePluginQrSheetProps, 'onLoggedOut'> {
  target: ServicePluginQrTarget
}

/**
 * Logs out through a command of its own, independent of `QrCodeSignIn`. A failure is therefore
 * kept in local state and shown above this button, not in the message of the sign-in.
 */
function LogOutButton({ target: { pluginId }, onLoggedOut }: LogOutButtonProps) {
  const { command } = useConnection()
  const { busy, run } = useOneAtATime()
  const [failure, setFailure] = useState<string | null>(null)
  return (
    <>
      {failure && (
        <AppText variant="secondary" tone="danger" aria-live="polite" style={CENTERED_TEXT}>
          {failure}
        </AppText>
      )}
      <PillButton
        tall
        variant="danger"
        label={t({ en: 'Log out', zh: '退出登录' })}
        busy={busy}
        onPress={() =>
          void run(
            reason => setFailure(failureText(reason)),
            async () => {
              // Removes the error of an earlier attempt before trying again. If the command below
              // rejects, the haptic and `onLoggedOut` are skipped and the reason is shown instead.
              setFailure(null)
              await command('apps.serviceAuthLogout', { pluginId })
              haptics.selection()
              onLoggedOut?.()
            },
          )
        }
      />
    </>
  )
}

/**
 * Equals the `size` of the `AppIcon` beside it, so both marks look equally large. The corner
 * radius scales with it: 48 * 0.27 is about 13.
 */
const MARK_SIZE = 48

const useStyles = themedStyles(colors => ({
  brands: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: space.lg },
  mark: {
    ...centeredSquareStyle(MARK_SIZE),
    borderRadius: MARK_SIZE * 0.27,
    ...RADIUS_CURVE,
    backgroundColor: colors.fillSecondary,
  },
  dots: { flexDirection: 'row', gap: space.xs },
  dot: { width: 4, height: 4, borderRadius: radii.pill, backgroundColor: colors.inkHint },
  preparing: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.md,
    height: 50,
    borderRadius: radii.pill,
    backgroundColor: colors.ink,
    opacity: 0.5,
  },
}))
