// Shown instead of the list of Tarnbots: an introduction for users who have none, and placeholders while the list is
// loading.
import { router } from 'expo-router'
import { View } from 'react-native'
import { TarnbotMascot } from '@/features/roster/faces/TarnbotMascot'
import { useT } from '@/i18n'
import { TARNBOT_TEMPLATES } from '@/tarn/tarnbots/tarnbotTemplates'
import { useAccessibilityValue } from '@/ui/accessibilityValue'
import { RowButton } from '@/ui/choices/RowButton'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { Skeleton, SkeletonCard } from '@/ui/skeleton/Skeleton'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centeredTextStyles'
import {
  centeredSquareStyle,
  panelBoxStyle,
  RADIUS_CURVE,
  radii,
  space,
  themedStyles,
  useColors,
} from '@/ui/theme/theme'
import { TEMPLATE_GOALS } from '../tarnbotTemplateSummaries'
import { ROW_FIGURE_SIZE } from './DirectoryRow'

/** `hasTools` is false if the computer can't create Tarnbots. The buttons for that are then missing. */
export function TarnbotOnboardingHero({ hasTools }: { hasTools: boolean }) {
  const t = useT()
  const styles = useStyles()
  const { paper } = useColors()
  // Returns a press handler, so each button can bind its own parameters. The main button passes
  // none, while a template card passes its id and skipIntro. The flag is the string '1' because
  // route parameters are text.
  const openWizard = (params: { templateId?: string; skipIntro?: string }) => () => {
    haptics.selection()
    router.push({ pathname: '/tarnbot-new', params })
  }
  // The cards look up each id of TARNBOT_TEMPLATES in TEMPLATE_GOALS. A new template therefore
  // needs an entry there too, or reading its summary throws and the whole introduction fails to
  // render.
  return (
    <View testID="tarnbot-onboarding-hero" style={styles.hero}>
      <TarnbotMascot mood="greeting" size={84} cutout={paper} />
      <AppText variant="title" tone="ink" role="heading" style={CENTERED_TEXT}>
        {t('Meet your Tarn assistant')}
      </AppText>
      <AppText tone="inkSecondary" style={[CENTERED_TEXT, styles.words]}>
        {t(
          'It researches, writes and follows up step by step, and checks with you before sending or deleting anything.',
        )}
      </AppText>
      {hasTools && (
        <>
          <PillButton
            tall
            variant="strong"
            icon="add"
            label={t('Create assistant')}
            onPress={openWizard({})}
          />
          <AppText variant="captionMedium" tone="inkSecondary" role="heading" style={styles.heading}>
            {t('Quick start')}
          </AppText>
          {TARNBOT_TEMPLATES.map(({ id, name }) => (
            <TemplateCard
              key={id}
              name={t(name)}
              summary={t(TEMPLATE_GOALS[id].summary)}
              icon={TEMPLATE_GOALS[id].icon}
              onPress={openWizard({ templateId: id, skipIntro: '1' })}
            />
          ))}
        </>
      )}
    </View>
  )
}

interface TemplateCardProps {
  name: string
  summary: string
  /**
   * The type is taken from the "personal" entry, so that key has to exist in TEMPLATE_GOALS, and
   * the icons of the other templates have to fit the same type.
   */
  icon: (typeof TEMPLATE_GOALS)['personal']['icon']
  onPress: () => void
}

/**
 * The button is labelled with the name alone. The summary reaches accessibility through the hook,
 * which supplies one set of props for the row and one for the summary text, so both have to be
 * spread. On screen the name is cut after one line and the summary after two.
 */
function TemplateCard({ name, summary, icon, onPress }: TemplateCardProps) {
  const styles = useStyles()
  const { accent, inkHint } = useColors()
  const accessibility = useAccessibilityValue(summary)
  return (
    <RowButton
      role="button"
      aria-label={name}
      {...accessibility.rowProps}
      onPress={onPress}
      style={styles.card}
    >
      <View style={styles.icon}>
        <Icon name={icon} color={accent} />
      </View>
      <View style={styles.texts}>
        <AppText variant="uiMedium" tone="ink" numberOfLines={1}>
          {name}
        </AppText>
        <AppText {...accessibility.valueProps} variant="secondary" tone="inkSecondary" numberOfLines={2}>
          {summary}
        </AppText>
      </View>
      <Icon name="chevronRight" size={18} color={inkHint} />
    </RowButton>
  )
}

/**
 * Draws one bar and four cards. The avatars of the cards use the figure size of the real rows, so
 * they don't change size when the list replaces them. The index can serve as key because the array
 * is fixed.
 */
export function TarnbotsLoadingSkeleton() {
  return (
    <View testID="tarnbots-loading-skeleton" style={{ gap: space.md }}>
      <Skeleton height={44} radius={radii.pill} />
      {[0, 1, 2, 3].map(index => (
        <SkeletonCard key={index} hasAvatar avatarSize={ROW_FIGURE_SIZE} />
      ))}
    </View>
  )
}

/**
 * The hero centres its children, so the heading and the cards stretch themselves to get the full
 * width. Inside a card, texts takes the space between icon and chevron, so long text is cut off
 * instead of pushing the chevron out. The limit of 320 keeps the lines of the introduction short
 * on wide screens.
 */
const useStyles = themedStyles(colors => ({
  hero: { alignItems: 'center', gap: space.lg, paddingTop: space.xxl },
  words: { maxWidth: 320 },
  heading: { alignSelf: 'stretch', marginTop: space.xl, marginLeft: space.xl },
  card: {
    flexDirection: 'row',
    alignSelf: 'stretch',
    alignItems: 'center',
    gap: space.lg,
    padding: space.lg,
    ...panelBoxStyle(colors, radii.cardGroup),
  },
  icon: {
    ...centeredSquareStyle(40),
    borderRadius: radii.control,
    backgroundColor: colors.fillSecondary,
    ...RADIUS_CURVE,
  },
  texts: { flex: 1, gap: 2 },
}))
