// Everything that is known of one step of an agent's work. Without a step, a text to select from.
import type { ReactNode } from 'react'
import { View } from 'react-native'
import { ColoredLines } from '@/features/code/ColoredLines'
import { codeFenceColours } from '@/features/code/codeFence'
import { codeSize } from '@/features/code/codeSize'
import { type DiffTheme, useDiffTheme } from '@/features/code/diffTheme'
import { MarkedCode } from '@/features/code/MarkedCode'
import { Sideways } from '@/features/markdown/blocks/Sideways'
import { useFileOpener } from '@/features/markdown/contexts'
import { useT } from '@/i18n'
import type { WorkStep } from '@/tarn/conversation/types'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { Rows } from '@/ui/lists/Rows'
import { ScrollView } from '@/ui/lists/ScrollView'
import { BottomSheet, type SheetDetents } from '@/ui/sheets/BottomSheet'
import { sheetContent } from '@/ui/sheets/sheetContent'
import { AppText, type AppTextProps } from '@/ui/text/AppText'
import { MONO_FONT } from '@/ui/text/fonts'
import { RADIUS_CURVE, radii, space, tabularNums, themedStyles, useScheme, weights } from '@/ui/theme/theme'
import { CopyIconButton } from './CopyIconButton'
import { StepSheetHeader } from './StepSheetHeader'
import {
  type DiffLineKind,
  diffRuns,
  resolveStepSheetTitle,
  type StepDetails,
  stepDetails,
  stepStatusLabel,
} from './stepDetails'

const DETENTS: SheetDetents = [0.55, 0.92]

interface StepSheetProps {
  open: boolean
  onClose: () => void
  /** Where the step has no better one. */
  title: string
  step?: WorkStep
  /** Shown where there is no step. */
  detail?: string
}

export function StepSheet({ open, onClose, title, step, detail }: StepSheetProps) {
  return (
    <BottomSheet
      open={open}
      onClose={onClose}
      detents={DETENTS}
      testID="step-sheet"
      header={
        <StepSheetHeader
          title={resolveStepSheetTitle(step, title)}
          status={stepStatusLabel(step)}
          failed={step?.failed}
          onPressLeft={onClose}
        />
      }
    >
      <StepContent step={step} detail={detail} onClose={onClose} />
    </BottomSheet>
  )
}

interface StepContentProps {
  step?: WorkStep
  detail?: string
  /** Called before something opens over the chat. */
  onClose: () => void
}

export function StepContent({ step, detail, onClose }: StepContentProps) {
  const t = useT()
  const styles = useStyles()
  const details = stepDetails(step, detail)
  const { description, file, command, input, output, url, rest } = details
  const isEmpty = !(description || file || command || input.length || output || url || rest)
  return (
    <ScrollView
      style={sheetContent.scroll}
      contentContainerStyle={sheetContent.page}
      showsVerticalScrollIndicator={false}
    >
      {description && (
        <Section label={t('Description')}>
          <Words>{description}</Words>
        </Section>
      )}
      {file && <FileSection file={file} onClose={onClose} />}
      {command && (
        <Section label={t('Command')} copies={command.text}>
          <Command text={command.text} />
          <ExitPill code={command.exitCode} />
        </Section>
      )}
      {input.length > 0 && (
        <Section label={t('Input')}>
          {input.map(({ key, value }) => (
            <View key={key} style={styles.field}>
              <Code tone="inkSecondary">{key}</Code>
              <Code>{value}</Code>
            </View>
          ))}
        </Section>
      )}
      {output && (
        <Section label={t('Output')} copies={output.text}>
          <ExitPill code={output.exitCode} />
          {output.text && <Code>{output.text}</Code>}
        </Section>
      )}
      {url && (
        <Section label={t('URL')} copies={url}>
          <Code>{url}</Code>
        </Section>
      )}
      {rest && <Section>{step?.command ? <Code>{rest}</Code> : <Words>{rest}</Words>}</Section>}
      {isEmpty && (
        <Section>
          <AppText tone="inkHint">{t('No details recorded')}</AppText>
        </Section>
      )}
    </ScrollView>
  )
}

interface SectionProps {
  label?: string
  beside?: ReactNode
  /** The text that its copy button takes. */
  copies?: string
  children: ReactNode
}

function Section({ label, beside, copies, children }: SectionProps) {
  const styles = useStyles()
  return (
    <View style={styles.section}>
      {label && (
        <View style={styles.label}>
          <AppText variant="captionMedium" tone="inkSecondary">
            {label}
          </AppText>
          {beside}
          {copies && (
            <View style={[styles.trailing, styles.copied]}>
              <AppText variant="caption" tone="inkHint">
                {codeSize(copies)}
              </AppText>
              <CopyIconButton text={copies} />
            </View>
          )}
        </View>
      )}
      <View style={styles.card}>{children}</View>
    </View>
  )
}

function FileSection({ file, onClose }: { file: NonNullable<StepDetails['file']>; onClose: () => void }) {
  const t = useT()
  const styles = useStyles()
  const theme = useDiffTheme()
  const openFile = useFileOpener()
  const { paths, diff, additions, deletions } = file
  const opener = (path: string) => () => {
    haptics.selection()
    onClose()
    openFile?.(path)
  }
  const [first, second] = paths
  return (
    <Section
      label={t('File')}
      beside={
        <>
          {additions !== undefined && <Count color={theme.add.fg} text={`+${additions}`} />}
          {deletions !== undefined && <Count color={theme.del.fg} text={`−${deletions}`} />}
          {first?.canOpen && !second && openFile && (
            <View style={styles.trailing}>
              <PillButton look="link" label={t('Open file')} onPress={opener(first.path)} />
            </View>
          )}
        </>
      }
    >
      {paths.map(({ path, canOpen }) => (
        <View key={path} style={styles.path}>
          <Code numberOfLines={2} style={styles.name}>
            {path}
          </Code>
          {canOpen && second && openFile && (
            <PillButton look="link" label={t('Open file')} onPress={opener(path)} />
          )}
        </View>
      ))}
      {diff && <Diff diff={diff} theme={theme} />}
    </Section>
  )
}

function Count({ color, text }: { color: string; text: string }) {
  return (
    <AppText variant="captionMedium" style={[tabularNums, { color }]}>
      {text}
    </AppText>
  )
}

function Diff({ diff, theme }: { diff: string; theme: DiffTheme }) {
  const styles = useStyles()
  const looks: Record<DiffLineKind, { backgroundColor?: string; color?: string }> = {
    meta: {},
    add: { backgroundColor: theme.add.row, color: theme.add.fg },
    del: { backgroundColor: theme.del.row, color: theme.del.fg },
    context: {},
  }
  return (
    <ScrollView nestedScrollEnabled style={styles.diff}>
      <Sideways contentContainerStyle={styles.diffLines}>
        <View style={styles.diffLines}>
          <Rows>
            {diffRuns(diff).map(({ kind, text }, i) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: the lines of a diff have no other name
              <Code key={i} tone={kind === 'meta' ? 'inkHint' : 'ink'} style={[styles.diffLine, looks[kind]]}>
                {text}
              </Code>
            ))}
          </Rows>
        </View>
      </Sideways>
    </ScrollView>
  )
}

function Command({ text }: { text: string }) {
  const colors = codeFenceColours(text, 'bash', useScheme() === 'light')
  return <Code>{colors ? <ColoredLines lines={colors} /> : text}</Code>
}

function ExitPill({ code }: { code?: number }) {
  const t = useT()
  const styles = useStyles()
  const { del } = useDiffTheme()
  if (code === undefined) return null
  return (
    <View style={[styles.exit, { backgroundColor: del.row }]}>
      <AppText variant="captionMedium" style={{ color: del.fg }}>
        {t('Exit {code}', { code })}
      </AppText>
    </View>
  )
}

const Words = ({ children }: { children: string }) => (
  <AppText variant="reply" selectable>
    {children}
  </AppText>
)

function Code({ style, children, ...rest }: AppTextProps) {
  return (
    <AppText variant="code" selectable {...rest} style={[{ fontFamily: MONO_FONT }, style]}>
      {typeof children === 'string' && !rest.numberOfLines ? <MarkedCode text={children} /> : children}
    </AppText>
  )
}

const useStyles = themedStyles(colors => ({
  section: { gap: space.sm },
  label: { flexDirection: 'row', alignItems: 'center', gap: space.md, minHeight: 28 },
  trailing: { marginLeft: 'auto' },
  copied: { flexDirection: 'row', alignItems: 'center', gap: space.md },
  card: {
    padding: space.lg,
    gap: space.md,
    borderRadius: radii.card,
    ...RADIUS_CURVE,
    backgroundColor: colors.fillSecondary,
  },
  field: { gap: space.xxs },
  path: { flexDirection: 'row', alignItems: 'center', gap: space.md },
  name: { flex: 1, minWidth: 0, fontWeight: weights.medium },
  diff: { maxHeight: 260, marginHorizontal: -space.lg },
  diffLines: { flexGrow: 1, minWidth: '100%' },
  diffLine: { paddingHorizontal: space.lg },
  exit: {
    alignSelf: 'flex-start',
    paddingHorizontal: space.md,
    paddingVertical: space.xxs,
    borderRadius: radii.pill,
  },
}))
