// Layout of the page that a chat shows before its first message.
import { type ReactNode, useEffect } from 'react'
import { Pressable, View } from 'react-native'
import { useComposerOverlay } from '@/features/composer/api/composerSheetState'
import { GreetingPage } from '@/features/shell/frame/GreetingPage'
import { useT } from '@/i18n'
import Animated, { useAnimatedStyle, useSharedValue, withTiming } from '@/platform/motion'
import { TarnMark } from '@/ui/artwork/TarnMark'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centeredTextStyles'
import { defaultEasingTiming, useReduceMotion } from '@/ui/theme/animationTimings'
import { radii, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import { useIsShortWindow } from '@/ui/windowShape'
import { NeedsYouCardStack } from './NeedsYouCardStack'
import type { NeedsYouCard } from './needsYouCards'
import { type FolderForNewChat, homeGreetingHeadline, homeWorkspaceCues } from './workspaceCues'

interface HomeMiddleProps extends FolderForNewChat {
  /**
   * An empty list also changes the layout: the greeting then gets a bottom margin in place of the
   * cards.
   */
  needsYouCards: readonly NeedsYouCard[]
  /** Returns '' for a project that this phone doesn't show. */
  projectColorOf: (projectId: string) => string
  /**
   * Matters only if the new chat has no workspace cues. It decides whether the button for choosing
   * a project appears.
   */
  hasProjects: boolean
  onPickProject: () => void
}

/**
 * The remaining props stay together as `folderForNewChat`, so that the headline and the cue row
 * describe the same folder.
 */
export function HomeMiddle({
  needsYouCards,
  projectColorOf,
  hasProjects,
  onPickProject,
  ...folderForNewChat
}: HomeMiddleProps) {
  const t = useT()
  const styles = useStyles()
  const isShortWindow = useIsShortWindow()
  return (
    <GreetingPage>
      <View style={[styles.greeting, needsYouCards.length === 0 && styles.alone]}>
        {/* In landscape, a phone has no room for both the logo and the text. */}
        {!isShortWindow && <TarnMark size={48} />}
        <FadeWhilePlusOpen>
          <AppText variant="hero" tone="ink" role="heading" style={styles.headline}>
            {homeGreetingHeadline(folderForNewChat.project?.name, t)}
          </AppText>
          <WorkspaceCueRow
            folderForNewChat={folderForNewChat}
            hasProjects={hasProjects}
            onPickProject={onPickProject}
          />
        </FadeWhilePlusOpen>
      </View>
      <NeedsYouCardStack cards={needsYouCards} projectColorOf={projectColorOf} />
    </GreetingPage>
  )
}

const FADE_MS = 140

/** Fades out its children while the composer's sheet for files and apps covers the page. */
function FadeWhilePlusOpen({ children }: { children: ReactNode }) {
  const { plusOpen } = useComposerOverlay()
  const reduced = useReduceMotion()
  const opacity = useSharedValue(1)
  // Also runs after the first render. If the sheet is already open by then, the content starts at
  // opacity 1 and fades to 0. A change of the setting for reduced motion starts the timing again
  // with the same target.
  useEffect(() => {
    opacity.set(withTiming(plusOpen ? 0 : 1, defaultEasingTiming(FADE_MS, reduced)))
  }, [plusOpen, reduced, opacity])
  // Reads the shared value inside the animated style, so the fade proceeds without rendering the
  // children for each frame.
  const fadeStyle = useAnimatedStyle(() => ({ opacity: opacity.get() }))
  // This view sits between the greeting and its content, so it has to center the children itself.
  // It stretches to the full width to give the headline and the cues room to wrap.
  return <Animated.View style={[CENTERED, fadeStyle]}>{children}</Animated.View>
}

interface WorkspaceCueRowProps {
  folderForNewChat: FolderForNewChat
  hasProjects: boolean
  onPickProject: () => void
}

/**
 * Without cues, the row is a single button for choosing a project, or nothing if there are no
 * projects. With cues, it shows the project, the mode and, if there is one, the branch. Only the
 * project can be pressed, and it opens the same picker.
 */
function WorkspaceCueRow({ folderForNewChat, hasProjects, onPickProject }: WorkspaceCueRowProps) {
  const t = useT()
  const styles = useStyles()
  const { inkSecondary } = useColors()
  const cues = homeWorkspaceCues(folderForNewChat, t)
  if (!cues) {
    return hasProjects ? (
      <Cue icon="folder" color={inkSecondary} label={t('Choose project')} onPress={onPickProject} />
    ) : null
  }
  const { projectName, projectColor, modeLabel, branchLabel } = cues
  // An empty `projectColor` falls back to the secondary ink. `branchLabel` is undefined for a chat
  // that works in a copy, and the branch cue is then left out.
  return (
    <View style={styles.cues}>
      <Cue icon="folder" color={projectColor || inkSecondary} label={projectName} onPress={onPickProject} />
      <Cue label={modeLabel} />
      {branchLabel && <Cue icon="branch" color={inkSecondary} label={branchLabel} />}
    </View>
  )
}

/**
 * `onPress` decides between a button and a plain label. `color` applies only to the icon, so it
 * has no effect without one.
 */
interface CueProps {
  icon?: IconName
  color?: string
  label: string
  onPress?: () => void
}

function Cue({ icon, color, label, onPress }: CueProps) {
  const styles = useStyles()
  const content = (
    <>
      {icon && <Icon name={icon} size={14} color={color} />}
      <AppText
        variant="secondary"
        tone={onPress ? 'ink' : 'inkSecondary'}
        numberOfLines={1}
        style={{ maxWidth: onPress ? 160 : 140 }}
      >
        {label}
      </AppText>
    </>
  )
  if (!onPress) return <View style={styles.cue}>{content}</View>
  // `hitSlop` adds half of the missing height on each side, so that a pill of the minimum height
  // reaches `sizes.touch`. For a touch size of 44, that would be (44 - 32) / 2 = 6 points.
  return (
    <Pressable
      role="button"
      aria-label={label}
      hitSlop={(sizes.touch - CUE_HEIGHT) / 2}
      onPress={onPress}
      style={({ pressed }) => [styles.cue, styles.button, pressed && styles.pressed]}
    >
      {content}
    </Pressable>
  )
}

/**
 * Used for both the minimum height of a cue and its `hitSlop`, which must agree for the touch area
 * to come out right.
 */
const CUE_HEIGHT = 32
const CENTERED = { alignItems: 'center', alignSelf: 'stretch' } as const

/**
 * The order in which `Cue` combines these styles matters: `button` replaces the background of
 * `cue`, and `pressed` replaces that of `button`.
 */
const useStyles = themedStyles(colors => ({
  greeting: { alignItems: 'center', paddingVertical: space.xxl, gap: space.xl },
  // Without cards below, the greeting would touch the composer.
  alone: { marginBottom: 88 },
  headline: { ...CENTERED_TEXT, marginBottom: space.xl },
  cues: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'center', gap: space.md },
  cue: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.sm,
    minHeight: CUE_HEIGHT,
    paddingHorizontal: space.lg,
    borderRadius: radii.pill,
    backgroundColor: colors.fillSecondary,
  },
  button: { borderWidth: 1, borderColor: colors.hairline, backgroundColor: colors.panel },
  pressed: { backgroundColor: colors.fillHover },
}))
