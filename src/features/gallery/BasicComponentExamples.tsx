/*
 * Shows the small building blocks of the interface: glass surfaces, round buttons, header pieces,
 * edge fades, shimmer, skeletons and time labels. Nearly all of it is fixed markup whose handlers
 * do nothing, so that pressing shows feedback without an effect. The wrap button is the exception,
 * as it toggles the preference it displays. The time labels are worked out from a list of ages
 * against one reading of the clock, taken at each render.
 */
import { View } from 'react-native'
import { CircleButton } from '@/ui/glass/CircleButton'
import { LiquidView } from '@/ui/glass/LiquidView'
import { Icon } from '@/ui/icons/Icon'
import { GradualFade } from '@/ui/navigation/GradualFade'
import { CodeHeaderTitle, HeaderButton, HeaderButtons } from '@/ui/navigation/headerComponents'
import { useWrapPreference } from '@/ui/navigation/lineWrapPreference'
import { Shimmer } from '@/ui/shimmer/Shimmer'
import { SkeletonCard, SkeletonText } from '@/ui/skeleton/Skeleton'
import { AppText } from '@/ui/text/AppText'
import { radii, space, typography, useColors } from '@/ui/theme/theme'
import { chatTime, relativeTime } from '@/ui/time/timeLabels'
import { ComponentExample, ComponentExampleRow } from './ComponentExample'

/**
 * Passed where a press handler is wanted but nothing should happen. A glass view with it can be
 * compared with the plain one, which gets no onPress at all.
 */
const noop = () => {}

/**
 * Repeated seven times to fill the box of the fades, so that text passes under both edges. The box
 * is 180 high and clips what runs over.
 */
const LONG_TEXT = 'Content runs beneath the header and the bar, line after line. '.repeat(7)

export function BasicComponentExamples() {
  const colors = useColors()
  // The value and its toggle come from a hook instead of state kept here, so the button shows the
  // current preference and not a sample value.
  const [wrap, toggleWrap] = useWrapPreference()
  // Read once, so both labels of every row measure from the same instant and each age is exact. No
  // timer runs here; the labels move on only when something renders the component again.
  const now = Date.now()
  // In milliseconds: now, 5 minutes, 3 hours, 28 hours, 3 days and 30 days. At 28 hours the time
  // is past one full day and on an earlier date, which may be yesterday or, shortly after
  // midnight, the day before. The ages are also React keys, so they must differ.
  const agesMs = [0, 5 * 60e3, 3 * 3600e3, 28 * 3600e3, 3 * 86400e3, 30 * 86400e3]
  return (
    <>
      <ComponentExample name="Glass: plain, button, tinted, disabled">
        <ComponentExampleRow>
          <LiquidView innerStyle={{ padding: space.lg }}>
            <AppText>Plain</AppText>
          </LiquidView>
          <LiquidView
            innerStyle={{ padding: space.lg, gap: space.sm }}
            onPress={noop}
            pressedScale={0.98}
            haptics
          >
            <Icon name="search" />
            <AppText>Search</AppText>
          </LiquidView>
          <LiquidView innerStyle={{ padding: space.lg }} onPress={noop} tintColor={colors.inverseSurface}>
            <AppText tone="inverse">Tinted</AppText>
          </LiquidView>
          <LiquidView innerStyle={{ padding: space.lg }} onPress={noop} disabled style={{ opacity: 0.5 }}>
            <AppText>Disabled</AppText>
          </LiquidView>
        </ComponentExampleRow>
      </ComponentExample>
      <ComponentExample name="Circle buttons: plain, on, badge, small">
        <ComponentExampleRow>
          <CircleButton icon="menuTarn" label="Menu" />
          <CircleButton icon="pin" label="Pin" on />
          <CircleButton icon="back" label="Back" badge />
          <CircleButton icon="add" label="Add" size={32} iconSize={16} />
        </ComponentExampleRow>
      </ComponentExample>
      <ComponentExample name="Header pieces">
        <View style={{ flexDirection: 'row', justifyContent: 'space-between', alignItems: 'center' }}>
          <HeaderButton icon="close" label="Close" onPress={noop} />
          <CodeHeaderTitle name="a-rather-long-file-name.tsx">src/features/gallery/sections</CodeHeaderTitle>
          <HeaderButtons>
            <HeaderButton icon="wrap" label="Wrap lines" on={wrap} onPress={toggleWrap} />
            <HeaderButton icon="share" label="Share" onPress={noop} />
          </HeaderButtons>
        </View>
      </ComponentExample>
      <ComponentExample name="Fades: a solid band of 40 above, none below">
        <View style={{ height: 180, borderRadius: radii.card, overflow: 'hidden' }}>
          <AppText>{LONG_TEXT}</AppText>
          <GradualFade edge="top" height={64} solid={40} color={colors.paper} />
          <GradualFade edge="bottom" height={48} color={colors.paper} />
        </View>
      </ComponentExample>
      <ComponentExample name="Shimmer">
        <Shimmer style={typography.ui}>Working on your project…</Shimmer>
        <Shimmer style={[typography.secondary, { color: colors.accent }]} duration={3}>
          正在阅读项目文件…
        </Shimmer>
      </ComponentExample>
      <ComponentExample name="Skeletons">
        <SkeletonText lines={3} />
        <SkeletonCard hasAvatar />
      </ComponentExample>
      <ComponentExample name="Time words">
        <ComponentExampleRow>
          {agesMs.map(age => (
            <AppText key={age} variant="secondary">
              {`${relativeTime(now - age, now)} · ${chatTime(now - age, now)}`}
            </AppText>
          ))}
        </ComponentExampleRow>
      </ComponentExample>
    </>
  )
}
