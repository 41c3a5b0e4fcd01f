// The sheet in which users check for an app update, read its release notes, download it and install it.
import { useEffect } from 'react'
import { ActivityIndicator, View } from 'react-native'
import { closeOverlaysRequestedListeners } from '@/features/shell/closeOverlaysRequestedListeners'
import { useLanguage, useT } from '@/i18n'
import { linkingApi } from '@/platform/linkingApi'
import { PrimaryButton, type PrimaryButtonProps } from '@/ui/forms/PrimaryButton'
import { Icon } from '@/ui/icons/Icon'
import { ScrollView } from '@/ui/lists/ScrollView'
import { ScrollableSheet } from '@/ui/sheets/ScrollableSheet'
import { AppText } from '@/ui/text/AppText'
import {
  centeredCircleStyle,
  radii,
  sizes,
  space,
  tabularNums,
  themedStyles,
  useColors,
} from '@/ui/theme/theme'
import type { AppUpdateState } from './appUpdateManager'
import { APP_DOWNLOAD_PAGE_URL } from './feed/releaseConfig'
import { useAppUpdate } from './useAppUpdate'

/**
 * Draws the shared update state as a sheet: a summary on top, then boxes that depend on the
 * status, the release notes, and the buttons that fit the situation. `AppUpdateSheet` reads the
 * state once and passes it to the smaller components, which keep none of their own. A press calls
 * a function of that state, and its outcome comes back as a new state that is drawn again.
 */
const MEGABYTE = 1_048_576
/** How much of the progress bar is filled while the progress is unknown, in percent. */
const INDETERMINATE_PERCENT = 30

/**
 * The sections have separate conditions, so several can be visible at once: during a download, the
 * release notes stay above the progress bar. The status `ready` has no box of its own and shows in
 * the buttons.
 */
export function AppUpdateSheet() {
  const t = useT()
  const language = useLanguage()
  const update = useAppUpdate()
  const styles = useStyles()
  const { success } = useColors()
  const { status, availableManifest, error, closeSheet } = update
  // Subscribed even while the sheet is closed, so `closeSheet` may be called then too. The
  // returned function unsubscribes.
  useEffect(() => closeOverlaysRequestedListeners.subscribe(closeSheet), [closeSheet])
  return (
    <ScrollableSheet
      open={update.sheetOpen}
      onClose={closeSheet}
      title={t('App updates')}
      testID="app-update-sheet"
    >
      <UpdateSummary update={update} />
      {status === 'checking' && (
        <View aria-live="polite" style={styles.box}>
          <ActivityIndicator aria-hidden size="small" />
          <AppText style={styles.texts}>{t('Checking signed update feeds...')}</AppText>
        </View>
      )}
      {status === 'up-to-date' && (
        <View aria-live="polite" style={styles.box}>
          <Icon name="check" size={18} color={success} />
          <AppText style={styles.texts}>{t('You are already on the latest version.')}</AppText>
        </View>
      )}
      {availableManifest && (
        <View style={[styles.box, styles.textBox]}>
          <AppText variant="secondary" tone="inkSecondary">
            {t('Release notes')}
          </AppText>
          <ScrollView nestedScrollEnabled style={styles.scroll}>
            <AppText selectable>{availableManifest.releaseNotes[language]}</AppText>
          </ScrollView>
        </View>
      )}
      {status === 'downloading' && <Download update={update} />}
      {status === 'needs_permission' && (
        <View style={[styles.box, styles.textBox]}>
          <AppText variant="heading" tone="ink">
            {t('Allow app installs')}
          </AppText>
          <AppText tone="inkSecondary">
            {t(
              'Enable install permission for Tarn in system settings, then return here to finish installing.',
            )}
          </AppText>
        </View>
      )}
      {status === 'error' && error && (
        <View aria-live="polite" style={[styles.box, styles.failed]}>
          <AppText selectable tone="danger" style={styles.texts}>
            {error}
          </AppText>
        </View>
      )}
      <Buttons update={update} />
    </ScrollableSheet>
  )
}

function UpdateSummary({ update }: { update: AppUpdateState }) {
  const t = useT()
  const styles = useStyles()
  const { success } = useColors()
  const { status, availableManifest, currentVersion, downloadedApkPath } = update
  // A known update wins over the status, so the title keeps naming the version during another
  // check. Without one, a failed check falls through to the last text.
  const title = availableManifest
    ? t('Tarn v{version} is available', { version: availableManifest.version })
    : status === 'checking'
      ? t('Checking for updates...')
      : status === 'up-to-date'
        ? t('Up to date')
        : t('Check for updates')
  // A missing size or 0 is left out. A size of 52,428,800 bytes is shown as 52,428,800 / 1,048,576
  // = 50.0 MB.
  const size = availableManifest?.size
  const details = [
    `${t('Current version')} v${currentVersion}`,
    ...(size ? [`${(size / MEGABYTE).toFixed(1)} MB`] : []),
  ]
  return (
    <View style={styles.version}>
      <View style={styles.badge}>
        <Icon name="refresh" size={sizes.icon} />
      </View>
      <View style={styles.texts}>
        <AppText variant="heading" tone="ink">
          {title}
        </AppText>
        <AppText variant="secondary" tone="inkSecondary" style={tabularNums}>
          {details.join(' · ')}
        </AppText>
      </View>
      {downloadedApkPath && (
        <View style={styles.verified}>
          <Icon name="check" size={14} color={success} />
          <AppText variant="secondary">{t('Verified')}</AppText>
        </View>
      )}
    </View>
  )
}

function Download({ update: { progress } }: { update: AppUpdateState }) {
  const t = useT()
  const styles = useStyles()
  // A negative number counts as unknown, just like null.
  const isKnown = progress !== null && progress.progress >= 0
  // A progress of 0.426 becomes 43, and anything above 1 stays at 100.
  const percent = isKnown ? Math.min(100, Math.max(0, Math.round(progress.progress * 100))) : null
  // While the progress is unknown, the number is hidden, the bar gets no current value for screen
  // readers, and the fill has a fixed width. `??` matters here, because 0 percent is a real value
  // that `||` would draw as 30.
  return (
    <View style={styles.download}>
      <View style={styles.line}>
        <AppText>{t('Downloading update...')}</AppText>
        {percent !== null && <AppText style={tabularNums}>{percent}%</AppText>}
      </View>
      <View
        role="progressbar"
        aria-label={t('Downloading update...')}
        aria-valuemin={0}
        aria-valuemax={100}
        aria-valuenow={percent ?? undefined}
        style={styles.bar}
      >
        <View style={[styles.fill, { width: `${percent ?? INDETERMINATE_PERCENT}%` }]} />
      </View>
    </View>
  )
}

function Buttons({ update }: { update: AppUpdateState }) {
  const t = useT()
  // Labels are translated here, because `buttonsFor` is a plain function that can't use hooks. The
  // translated label is also the React key, so two buttons shown together need different labels.
  const buttons = buttonsFor(update).map(({ label, ...rest }) => ({ label: t(label), ...rest }))
  if (buttons.length === 0) return null
  return (
    <View style={{ gap: space.md }}>
      {buttons.map(button => (
        <PrimaryButton key={button.label} {...button} />
      ))}
    </View>
  )
}

type ButtonLabel =
  | 'Cancel'
  | 'Open system settings'
  | 'Install update'
  | 'Download and install'
  | 'Download page'
  | 'Remind me later'
  | 'Retry check'
/**
 * Narrows the label to the texts listed above, so a misspelled one doesn't compile.
 */
type Button = Omit<PrimaryButtonProps, 'label'> & { label: ButtonLabel }

/**
 * The first condition that fits wins, so the order matters. An available manifest fits several
 * statuses, which is why downloading, the missing permission and the finished download are handled
 * before it.
 */
function buttonsFor(update: AppUpdateState): Button[] {
  const { status, availableManifest, downloadedApkPath } = update
  // Makes a press handler that starts the work without waiting for it. The functions are called
  // without their object, so those in `AppUpdateState` must not depend on `this`.
  const start = (work: () => Promise<unknown>) => () => void work()
  if (status === 'downloading')
    return [{ label: 'Cancel', quiet: true, onPress: start(update.cancelDownload) }]
  const install: Button = { label: 'Install update', onPress: start(update.retryInstall) }
  if (status === 'needs_permission') {
    // Installing stays possible as the quieter choice, for users who come back after granting the
    // permission.
    return [
      { label: 'Open system settings', onPress: start(update.openPermissionSettings) },
      { ...install, quiet: true },
    ]
  }
  // Without a path there is nothing to install, and the download is offered again below.
  if (status === 'ready' && downloadedApkPath) return [install]
  // Also reached after an error, so a failed download can be started again.
  if (availableManifest) {
    return [
      update.canSelfInstallApk
        ? { label: 'Download and install', onPress: start(update.downloadAndInstall) }
        : { label: 'Download page', onPress: openDownloadPage },
      { label: 'Remind me later', quiet: true, onPress: update.snoozeUpdate },
    ]
  }
  // Stands after the manifest, so a check that runs while an update is known doesn't take its
  // buttons away.
  if (status === 'checking') return []
  // Left for a state without an update, for example when the app is up to date or a check has
  // failed.
  return [
    { label: 'Retry check', quiet: true, onPress: start(() => update.checkForUpdates({ manual: true })) },
  ]
}

function openDownloadPage(): void {
  linkingApi.open(APP_DOWNLOAD_PAGE_URL).catch(() => {})
}

const BADGE_SIZE = 40
/**
 * Half of it is used as the radius, which makes the ends of the bar round.
 */
const BAR_HEIGHT = 6

/**
 * `textBox` is applied after `box` and turns its row into a column. `scroll` limits the release
 * notes to 160, so long ones scroll in their own box instead of pushing the buttons far down.
 */
const useStyles = themedStyles(colors => ({
  version: { flexDirection: 'row', alignItems: 'center', gap: space.lg },
  badge: { ...centeredCircleStyle(BADGE_SIZE), backgroundColor: colors.fillSecondary },
  texts: { flex: 1 },
  verified: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.xs,
    paddingHorizontal: space.md,
    paddingVertical: space.xs,
    borderRadius: radii.pill,
    backgroundColor: colors.fillSecondary,
  },
  box: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    padding: space.lg,
    borderRadius: radii.card,
    backgroundColor: colors.fillSecondary,
  },
  textBox: { flexDirection: 'column', alignItems: 'stretch', gap: space.sm },
  scroll: { maxHeight: 160 },
  failed: { borderWidth: 1, borderColor: colors.danger },
  download: { gap: space.md },
  line: { flexDirection: 'row', justifyContent: 'space-between' },
  bar: {
    height: BAR_HEIGHT,
    borderRadius: BAR_HEIGHT / 2,
    overflow: 'hidden',
    backgroundColor: colors.fillSecondary,
  },
  fill: { height: BAR_HEIGHT, borderRadius: BAR_HEIGHT / 2, backgroundColor: colors.accent },
}))
