// The way to a new Tarnbot: what it is, what it shall be, and its making.

import { Stack } from 'expo-router'
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { use, useCallback, useState } from 'react'
import { Pressable, View } from 'react-native'
import { useRemote } from '@/features/connection/useRemote'
import { TarnbotMascot } from '@/features/roster/faces/TarnbotMascot'
import { FOOT_ROOM, PageFoot } from '@/features/shell/frame/PageFoot'
import { useWayBack } from '@/features/shell/useWayBack'
import { t as translated, useT } from '@/i18n'
import { DEFAULT_FACE } from '@/tarn/tarnbots/faces'
import { TARNBOT_TEMPLATES, type TarnbotTemplate } from '@/tarn/tarnbots/templates'
import { mayDiscard, useWritten } from '@/ui/forms/mayDiscard'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { KeyboardAvoidScroll } from '@/ui/keyboard/KeyboardAvoid'
import { HeaderBlur } from '@/ui/navigation/headerPieces'
import { LeaveButton } from '@/ui/navigation/LeaveButton'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { useAddressParams } from '@/ui/navigation/useAddressParams'
import { PRESSED } from '@/ui/pressed'
import { PAGE_COLUMN } from '@/ui/settings/SettingsPage'
import { AppText } from '@/ui/text/AppText'
import { sizes, space, useColors } from '@/ui/theme/theme'
import { tarnbotCreated } from '../tarnbotCreated'
import { CreateScene } from './CreateScene'
import { MeetScene, TeamScene, WorkScene } from './IntroScenes'
import { ModelScene, NameScene, PurposeScene } from './QuestionScenes'
import { useCreation } from './useCreation'
import { areInstructionsValid, isNameValid, useKeptWishes, type Wishes } from './wishes'
import { FIRST_QUESTION, moodOf, WIZARD_STEPS, type WizardStep } from './wizardSteps'

const [PERSONAL] = TARNBOT_TEMPLATES as [TarnbotTemplate]
const LAST = WIZARD_STEPS.length - 1
const WITH_PINWHEEL: ReadonlySet<WizardStep> = new Set<WizardStep>(['meet', 'work', 'create'])

function firstWishes(templateId: string | undefined, skipsIntro: boolean): Wishes {
  const template = TARNBOT_TEMPLATES.find(({ id }) => id === templateId) ?? PERSONAL
  return {
    template,
    name: translated('Little Tarn'),
    face: skipsIntro ? template.face : DEFAULT_FACE,
    color: null,
    instructions: translated(template.instructions),
  }
}

export function NewTarnbotScreen() {
  const t = useT()
  const { sheet } = useColors()
  const headerHeight = use(HeaderHeightContext) ?? 0
  const { templateId, skipIntro } = useAddressParams<{ templateId?: string; skipIntro?: string }>()
  const skipsIntro = skipIntro === '1' || skipIntro === 'true'
  const [place, setPlace] = useState(skipsIntro ? FIRST_QUESTION : 0)
  const [first] = useState(() => firstWishes(templateId, skipsIntro))
  const { wishes, change, forget, bringBack } = useKeptWishes(first, templateId)
  const [revealed, setRevealed] = useState(0)
  const reveal = useCallback((rows: number) => setRevealed(rows), [])
  // Without it the computer chooses.
  const { data: catalog } = useRemote('models.list', { projectId: '' })
  const creation = useCreation(wishes, forget, bringBack)

  const step = WIZARD_STEPS[place] ?? 'meet'
  const goTo = (next: number) => {
    haptics.selection()
    setPlace(next)
  }
  const forward = () => {
    const next = Math.min(place + 1, LAST)
    goTo(next)
    if (next === LAST && !creation.tarnbotId) creation.run()
  }
  const canGoOn =
    step === 'name' ? isNameValid(wishes) : step === 'purpose' ? areInstructionsValid(wishes) : !creation.busy
  const isMaking = step === 'create' && creation.failure === null
  const isWritten = wishes !== first && !isMaking
  const close = async () => {
    if (await mayDiscard(isWritten)) leaveScreen()
  }
  useWritten(isWritten)
  useWayBack(!isMaking && (place > 0 || isWritten), () => (place > 0 ? goTo(place - 1) : void close()))
  const start = () => {
    haptics.selection()
    if (creation.tarnbotId) tarnbotCreated(creation.tarnbotId)
  }
  // The last label is too long for half of what the dots leave: there they make room for it.
  const side = { flexGrow: 1, flexBasis: step === 'model' ? 'auto' : 0 } as const
  const answers = { wishes, onChange: change }
  const scenes: Readonly<Record<WizardStep, () => React.ReactElement>> = {
    meet: () => <MeetScene wishes={wishes} />,
    work: () => <WorkScene revealed={revealed} onReveal={reveal} />,
    team: () => <TeamScene />,
    name: () => <NameScene {...answers} />,
    purpose: () => <PurposeScene {...answers} />,
    model: () => <ModelScene {...answers} catalog={catalog} />,
    create: () => (
      <CreateScene
        creation={creation}
        name={wishes.name.trim()}
        onStart={start}
        onBack={() => setPlace(WIZARD_STEPS.indexOf('model'))}
      />
    ),
  }
  return (
    <View style={{ flex: 1 }}>
      <Stack.Screen
        options={{
          title: t('New Tarnbot'),
          headerTitleAlign: 'center',
          headerLeft: () => <LeaveButton onPress={() => void close()} />,
          headerRight: () =>
            place < FIRST_QUESTION ? (
              <Pressable
                role="button"
                hitSlop={10}
                onPress={() => goTo(FIRST_QUESTION)}
                style={({ pressed }) => pressed && PRESSED}
              >
                <AppText tone="inkSecondary">{t('Skip intro')}</AppText>
              </Pressable>
            ) : null,
        }}
      />
      <KeyboardAvoidScroll
        style={{ flex: 1 }}
        bottomOffset={FOOT_ROOM}
        keyboardDismissMode="interactive"
        showsVerticalScrollIndicator={false}
        contentContainerStyle={{
          ...PAGE_COLUMN,
          flexGrow: 1,
          alignItems: 'center',
          justifyContent: place < 2 ? 'center' : 'flex-start',
          gap: space.xxl,
          paddingTop: headerHeight + space.lg,
          paddingBottom: space.xxl,
        }}
      >
        <TarnbotMascot
          icon={wishes.face}
          color={wishes.color}
          mood={moodOf(step, {
            revealed,
            creation: creation.tarnbotId ? 'done' : creation.failure === null ? 'running' : 'failed',
          })}
          size={step === 'meet' || step === 'create' ? 96 : 76}
          showPinwheel={WITH_PINWHEEL.has(step)}
          cutout={sheet}
        />
        {scenes[step]()}
      </KeyboardAvoidScroll>
      <HeaderBlur color={sheet} />
      {step !== 'create' && (
        <PageFoot style={{ flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', rowGap: space.md }}>
          <View style={[side, { alignItems: 'flex-start' }]}>
            {place > 0 && <PillButton tall label={t('Back')} onPress={() => goTo(place - 1)} />}
          </View>
          <Dots place={place} />
          <View style={[side, { alignItems: 'flex-end' }]}>
            <PillButton
              // Each page has its own: a quick second tap doesn't pass the next one unread.
              key={step}
              tall
              look="strong"
              label={step === 'model' ? t('Create assistant') : t('Next')}
              disabled={!canGoOn}
              onPress={forward}
            />
          </View>
        </PageFoot>
      )}
    </View>
  )
}

function Dots({ place }: { place: number }) {
  const { ink, faint } = useColors()
  return (
    <View aria-hidden style={{ flexDirection: 'row', gap: space.sm }}>
      {WIZARD_STEPS.slice(0, -1).map((step, dot) => (
        <View
          key={step}
          style={{
            width: dot === place ? 16 : sizes.dot,
            height: sizes.dot,
            borderRadius: sizes.dot / 2,
            backgroundColor: dot === place ? ink : faint,
          }}
        />
      ))}
    </View>
  )
}
