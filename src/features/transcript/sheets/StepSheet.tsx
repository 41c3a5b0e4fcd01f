// Shows all details of a step in an agent's work, or a plain text if there is no step.
import type { ReactNode } from 'react'
import { View } from 'react-native'
import { CodeShowingInvisibleCharacters } from '@/features/code/CodeShowingInvisibleCharacters'
import { ColoredCodeLines } from '@/features/code/ColoredCodeLines'
import { characterCountLabelIfClipped } from '@/features/code/characterCountLabelIfClipped'
import { codeFenceColours } from '@/features/code/codeFence'
import { type DiffTheme, useDiffTheme } from '@/features/code/diffRowColors'
import { WideContentScroll } from '@/features/markdown/blocks/WideContentScroll'
import { useFileOpener } from '@/features/markdown/markdownContexts'
import { useT } from '@/i18n'
import type { WorkStep } from '@/tarn/conversation/conversationTypes'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { LazyRows } from '@/ui/lists/LazyRows'
import { ScrollView } from '@/ui/lists/ScrollView'
import { BottomSheet, type SheetDetents } from '@/ui/sheets/BottomSheet'
import { sheetContentStyles } from '@/ui/sheets/sheetContentStyles'
import { AppText, type AppTextProps } from '@/ui/text/AppText'
import { MONO_FONT } from '@/ui/text/fonts'
import { RADIUS_CURVE, radii, space, tabularNums, themedStyles, useScheme, weights } from '@/ui/theme/theme'
import { CopyIconButton } from './CopyIconButton'
import { StepSheetHeader } from './StepSheetHeader'
import {
  type DiffLineKind,
  getWorkStepDetails,
  groupDiffLinesByKind,
  resolveStepSheetTitle,
  stepStatusLabel,
  type WorkStepDetails,
} from './workStepDetails'

/**
 * Turns one step into a bottom sheet with a header and a column of cards. StepSheet derives the
 * title and status from the step, while WorkStepContent passes the same step through
 * getWorkStepDetails and draws a Section for each detail that comes back. What counts as a
 * repetition is therefore decided there, not in the JSX here. Opening a file leads back out of the
 * sheet: it is asked to close first, then the path goes to the file opener from the context.
 */
const DETENTS: SheetDetents = [0.55, 0.92]

interface StepSheetProps {
  open: boolean
  onClose: () => void
  /** Used if the step has no more specific title. */
  title: string
  /**
   * Without a step, the header shows `title` and has no status line.
   */
  step?: WorkStep
  /** Shown if there is no step. */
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
      <WorkStepContent step={step} detail={detail} onClose={onClose} />
    </BottomSheet>
  )
}

interface WorkStepContentProps {
  step?: WorkStep
  /**
   * Takes the place of the step's own detail text if the step has none, or if there is no step.
   */
  detail?: string
  /** Called before a file opens over the chat. */
  onClose: () => void
}

/**
 * Doesn't depend on the sheet around it: `onClose` is the one link back, and it is called just
 * before a file opens.
 */
export function WorkStepContent({ step, detail, onClose }: WorkStepContentProps) {
  const t = useT()
  const styles = useStyles()
  const details = getWorkStepDetails(step, detail)
  const { description, file, command, input, output, url, rest } = details
  // `input` is an array even if there are no arguments, so its length is checked; an empty array
  // would count as content. A step that only has exit code 1 gets `output: { exitCode: 1 }`, which
  // is truthy, so the exit pill appears and the hint about missing details doesn't.
  const isEmpty = !(description || file || command || input.length || output || url || rest)
  return (
    <ScrollView
      style={sheetContentStyles.scroll}
      contentContainerStyle={sheetContentStyles.page}
      showsVerticalScrollIndicator={false}
    >
      {description && (
        <Section label={t('Description')}>
          <Paragraph>{description}</Paragraph>
        </Section>
      )}
      {file && <FileSection file={file} onClose={onClose} />}
      {command && (
        <Section label={t('Command')} copyText={command.text}>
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
        <Section label={t('Output')} copyText={output.text}>
          <ExitPill code={output.exitCode} />
          {output.text && <Code>{output.text}</Code>}
        </Section>
      )}
      {url && (
        <Section label={t('URL')} copyText={url}>
          <Code>{url}</Code>
        </Section>
      )}
      {rest && <Section>{step?.command ? <Code>{rest}</Code> : <Paragraph>{rest}</Paragraph>}</Section>}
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
  /**
   * Placed in the row of the label, so it has no effect in a section without a label.
   */
  headerExtra?: ReactNode
  /** The text that the section's copy button copies. Without it, the section has no such button. */
  copyText?: string
  children: ReactNode
}

/**
 * Draws the row above the card only if there is a label. `copyText` is part of that row too, so a
 * section needs a label to get a copy button.
 */
function Section({ label, headerExtra, copyText, children }: SectionProps) {
  const styles = useStyles()
  return (
    <View style={styles.section}>
      {label && (
        <View style={styles.label}>
          <AppText variant="captionMedium" tone="inkSecondary">
            {label}
          </AppText>
          {headerExtra}
          {copyText && (
            <View style={[styles.trailing, styles.copied]}>
              <AppText variant="caption" tone="inkHint">
                {characterCountLabelIfClipped(copyText)}
              </AppText>
              <CopyIconButton text={copyText} />
            </View>
          )}
        </View>
      )}
      <View style={styles.card}>{children}</View>
    </View>
  )
}

/**
 * The place of the button depends on the number of paths. With one path it sits in the section's
 * header; with two or more, each path that can be opened has a button in its own row. For `/a.ts`
 * and a deleted `/b.ts`, only the row of `/a.ts` gets one.
 */
function FileSection({ file, onClose }: { file: NonNullable<WorkStepDetails['file']>; onClose: () => void }) {
  const t = useT()
  const styles = useStyles()
  const theme = useDiffTheme()
  // Undefined if no FileOpener surrounds the content. The paths are then shown without buttons.
  const openFile = useFileOpener()
  // The counts are compared with undefined further down, so a count of 0 still appears, as +0 or
  // −0.
  const { paths, diff, additions, deletions } = file
  // Returns a press handler for one path. `onClose` has to run before `openFile`, because the file
  // opens over the chat and the sheet would otherwise still be in front when the opener is called.
  const createOpenHandler = (path: string) => () => {
    haptics.selection()
    onClose()
    openFile?.(path)
  }
  // Both can be undefined: a step that only reports line counts or a diff has an empty list of
  // paths. `second` serves as the test for more than one path.
  const [first, second] = paths
  return (
    <Section
      label={t('File')}
      headerExtra={
        <>
          {additions !== undefined && <LineCount color={theme.add.fg} text={`+${additions}`} />}
          {deletions !== undefined && <LineCount color={theme.del.fg} text={`−${deletions}`} />}
          {first?.canOpen && !second && openFile && (
            <View style={styles.trailing}>
              <PillButton variant="link" label={t('Open file')} onPress={createOpenHandler(first.path)} />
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
            <PillButton variant="link" label={t('Open file')} onPress={createOpenHandler(path)} />
          )}
        </View>
      ))}
      {diff && <Diff diff={diff} theme={theme} />}
    </Section>
  )
}

/**
 * Expects the sign as part of `text`, since additions and deletions share this component and
 * differ in colour.
 */
function LineCount({ color, text }: { color: string; text: string }) {
  return (
    <AppText variant="captionMedium" style={[tabularNums, { color }]}>
      {text}
    </AppText>
  )
}

/**
 * Renders one text for each group of lines of the same kind instead of one for each line. The
 * negative margin of the scroll view cancels the padding of the card, and each group adds the same
 * padding again, so the row colours reach the edges of the card while the text stays aligned with
 * the path above. The minimum width of 100% keeps the colours at full width if the lines are
 * short.
 */
function Diff({ diff, theme }: { diff: string; theme: DiffTheme }) {
  const styles = useStyles()
  // The Record type requires an entry for every kind, so a new DiffLineKind has to be given a
  // style here. `meta` and `context` keep the background of the card and differ from each other by
  // their tone.
  const lineStyles: Record<DiffLineKind, { backgroundColor?: string; color?: string }> = {
    meta: {},
    add: { backgroundColor: theme.add.row, color: theme.add.fg },
    del: { backgroundColor: theme.del.row, color: theme.del.fg },
    context: {},
  }
  return (
    <ScrollView nestedScrollEnabled style={styles.diff}>
      <WideContentScroll contentContainerStyle={styles.diffLines}>
        <View style={styles.diffLines}>
          <LazyRows>
            {groupDiffLinesByKind(diff).map(({ kind, text }, i) => (
              <Code
                // biome-ignore lint/suspicious/noArrayIndexKey: the lines of a diff have no ids
                key={i}
                tone={kind === 'meta' ? 'inkHint' : 'ink'}
                style={[styles.diffLine, lineStyles[kind]]}
              >
                {text}
              </Code>
            ))}
          </LazyRows>
        </View>
      </WideContentScroll>
    </ScrollView>
  )
}

/**
 * Falls back to the plain text if there are no colours for the command. In that case Code receives
 * a string and shows its invisible characters; coloured lines are an element, which Code renders
 * as it is.
 */
function Command({ text }: { text: string }) {
  const colors = codeFenceColours(text, 'bash', useScheme() === 'light')
  return <Code>{colors ? <ColoredCodeLines lines={colors} /> : text}</Code>
}

function ExitPill({ code }: { code?: number }) {
  const t = useT()
  const styles = useStyles()
  const { del } = useDiffTheme()
  // Nothing is drawn for a successful command, because getWorkStepDetails leaves out an exit code
  // of 0. A 0 that was passed in directly would get a pill.
  if (code === undefined) return null
  return (
    <View style={[styles.exit, { backgroundColor: del.row }]}>
      <AppText variant="captionMedium" style={{ color: del.fg }}>
        {t('Exit {code}', { code })}
      </AppText>
    </View>
  )
}

const Paragraph = ({ children }: { children: string }) => (
  <AppText variant="reply" selectable>
    {children}
  </AppText>
)

/**
 * Strings go through CodeShowingInvisibleCharacters, except where `numberOfLines` limits the text,
 * as it does for file paths. The props of the caller are spread after the defaults and its style
 * comes after the font, so both can be overridden.
 */
function Code({ style, children, ...rest }: AppTextProps) {
  return (
    <AppText variant="code" selectable {...rest} style={[{ fontFamily: MONO_FONT }, style]}>
      {typeof children === 'string' && !rest.numberOfLines ? (
        <CodeShowingInvisibleCharacters text={children} />
      ) : (
        children
      )}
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
