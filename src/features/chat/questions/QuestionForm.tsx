// An agent's questions, answered one after the other and sent together.
import { type ReactNode, type RefObject, use, useRef, useState } from 'react'
import { useWindowDimensions, View } from 'react-native'
import { ComposerFocus } from '@/features/composer/seams/ComposerSeams'
import { useInWorkspace } from '@/features/sessions/useWorkspace'
import { useT } from '@/i18n'
import { actsOnEnter } from '@/platform/enterKey'
import { isFocusFree } from '@/platform/freeFocus'
import { useKeyboardTakesRoom } from '@/platform/keyboard'
import { useOwnFocus } from '@/platform/ownFocus'
import type { PromptQuestion, QuestionPrompt } from '@/tarn/conversation/types'
import { Readable, type Scroller } from '@/ui/consent/Readable'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { Rows } from '@/ui/lists/Rows'
import { AppText } from '@/ui/text/AppText'
import { AppTextInput } from '@/ui/text/AppTextInput'
import { RADIUS_CURVE, radii, space, tabularNums, themedStyles, typography } from '@/ui/theme/theme'
import {
  type Answers,
  answersInOwnWords,
  buildReply,
  choose,
  customIdOf,
  isAnswered,
  isChosen,
  offeredOptions,
  skip,
  type,
} from './answers'
import type { CardRoom } from './cardRoom'
import { askedIn, useKeptAnswers } from './keptAnswers'
import { OPTION_LABEL_INSET, OptionRow } from './OptionRow'
import { PromptCard, PromptHeading } from './PromptCard'
import { TimeLeft } from './TimeLeft'
import { useAnswer } from './useAnswer'

const BODY_HEIGHT = 300
const BODY_SHARE = 0.35

interface QuestionFormProps {
  conversationId: string
  prompt: QuestionPrompt
  /** The conversation in which the card stands. */
  place: string
  room: CardRoom
  /** Where it has to stand inside the card. */
  stepper: ReactNode
}

export function QuestionForm(props: QuestionFormProps) {
  const { conversationId, prompt, place: inPlace, stepper } = props
  const { isFlat, isShort } = props.room
  const t = useT()
  const styles = useStyles()
  const window = useWindowDimensions()
  const isAboveKeyboard = useKeyboardTakesRoom()
  const focusComposer = use(ComposerFocus)
  const keepOpen = useKeepOpen(conversationId, prompt)
  const asked = askedIn(prompt)
  const { sent, isLocked, answer } = useAnswer(conversationId, prompt, asked)
  /** Its button says that the answers are on their way. */
  const [pressed, setPressed] = useState<'skip' | 'send'>('send')
  const { step, answers, change, until } = useKeptAnswers(inPlace, asked)
  const body = useRef<Scroller>(null)
  const card = useRef<Scroller>(null)
  const touched = useRef(false)
  const [hasStepped, setHasStepped] = useState(false)
  const { questions, autoResolveAt } = prompt
  const place = Math.min(step, questions.length - 1)
  const question = questions[place]
  if (!question) return null
  const isLast = place === questions.length - 1

  /** Their field comes last, and may lie below the edge, all the more once the keyboard is there. */
  const showOwnWords = ({ current }: RefObject<Scroller | null>) => {
    // Beside its question, the field of one without choices is at the top.
    const comesLast = !isFlat || question.options.length > 0
    // A browser shows the field above its keyboard by itself, too, and would break off a slow way there.
    const animated = !isAboveKeyboard
    if (comesLast && answersInOwnWords(answers, question)) current?.scrollToEnd({ animated })
  }
  const stepTo = (next: number, given = answers) => {
    setHasStepped(true)
    change({ answers: given, step: next })
  }
  const goOn = (by: typeof pressed, given: Answers) => {
    setPressed(by)
    if (isLast) void until(answer(buildReply(questions, given)), { step: place, answers: given })
    else stepTo(place + 1, given)
  }
  const canSend = !isLocked && isAnswered(answers, question)
  const send = () => canSend && goOn('send', answers)
  const heading = (
    <PromptHeading
      icon="circleQuestion"
      title={question.header?.trim() || prompt.title?.trim() || t('Question')}
    >
      {questions.length > 1 && (
        <AppText variant="caption" tone="inkSecondary" style={tabularNums}>
          {t('{index} of {total}', { index: place + 1, total: questions.length })}
        </AppText>
      )}
      <PillButton
        // The next question's is another one: a quick second tap doesn't skip that, too.
        key={place}
        look="link"
        label={t('Skip')}
        busy={sent && pressed === 'skip'}
        disabled={isLocked}
        onPress={() => goOn('skip', skip(answers, question))}
      />
    </PromptHeading>
  )
  const bodyHeight = isShort ? undefined : Math.min(BODY_HEIGHT, BODY_SHARE * window.height)
  const text = (
    <Readable
      key={`asked ${place}`}
      ground="popoverSolid"
      style={bodyHeight !== undefined && { flexShrink: 0, maxHeight: bodyHeight / 2 }}
      contentStyle={styles.content}
    >
      <AskedText question={question} isNext={hasStepped} />
    </Readable>
  )
  const choices = (
    <Readable
      key={place}
      ref={body}
      ground="popoverSolid"
      contentStyle={styles.content}
      onResize={() => showOwnWords(body)}
    >
      <Choices
        question={question}
        answers={answers}
        disabled={sent}
        onChange={given => change({ answers: given })}
        onEnter={send}
      />
    </Readable>
  )
  const footer = (
    <>
      {autoResolveAt !== undefined && <TimeLeft until={autoResolveAt} />}
      <View key={`after ${place}`} style={styles.footer}>
        {place > 0 && (
          <PillButton look="link" label={t('Back')} disabled={sent} onPress={() => stepTo(place - 1)} />
        )}
        {focusComposer && (
          <PillButton
            look="link"
            label={t('Reply in chat')}
            disabled={sent}
            onPress={() => {
              haptics.selection()
              focusComposer()
            }}
          />
        )}
        <PillButton
          look="strong"
          label={isLast ? t('Send') : t('Continue')}
          busy={sent && pressed === 'send'}
          disabled={!canSend}
          onPress={send}
        />
      </View>
    </>
  )
  return (
    <PromptCard
      ref={card}
      onTouch={() => {
        touched.current = true
        keepOpen()
      }}
      // Nobody is led past the question before he has touched it.
      onResize={() => touched.current && showOwnWords(card)}
    >
      {!isFlat && heading}
      {/* The same views either way: a field that is built anew, as its keyboard rises or the phone is turned, loses both. */}
      <View style={isFlat ? styles.beside : [styles.content, { maxHeight: bodyHeight }]}>
        <View style={isFlat && styles.half}>
          {isFlat && heading}
          {text}
          {isFlat && footer}
        </View>
        <View style={isFlat ? styles.half : styles.rest}>
          {stepper}
          {choices}
        </View>
      </View>
      {!isFlat && footer}
    </PromptCard>
  )
}

/** The first touch of a question that runs out tells the computer that the user is at it. */
function useKeepOpen(conversationId: string, { requestId, autoResolveAt }: QuestionPrompt) {
  const keepQuestionOpen = useInWorkspace(workspace => workspace.keepQuestionOpen)
  const asked = useRef(false)
  return () => {
    if (autoResolveAt === undefined || asked.current) return
    asked.current = true
    keepQuestionOpen(conversationId, requestId).catch(() => {
      asked.current = false
    })
  }
}

interface AskedTextProps {
  question: PromptQuestion
  /** It took the place of another one, whose buttons are gone. */
  isNext: boolean
}

function AskedText({ question: { prompt, multiSelect }, isNext }: AskedTextProps) {
  const t = useT()
  const styles = useStyles()
  return (
    <View {...useOwnFocus(isNext)} role={isNext ? undefined : 'alert'} style={styles.content}>
      <AppText tone="ink">{prompt}</AppText>
      {multiSelect && (
        <AppText variant="caption" tone="inkSecondary">
          {t('Select all that apply')}
        </AppText>
      )}
    </View>
  )
}

interface ChoicesProps {
  question: PromptQuestion
  answers: Answers
  disabled: boolean
  onChange: (answers: Answers) => void
  /** In the field for one's own words. */
  onEnter: () => void
}

function Choices({ question, answers, disabled, onChange, onEnter }: ChoicesProps) {
  const t = useT()
  const styles = useStyles()
  const { id, prompt, multiSelect, allowCustom } = question
  const options = offeredOptions(question, t('Other'))
  const customId = customIdOf(question)
  const [writesNext, setWritesNext] = useState(false)
  const ownWords = (
    <OwnWords
      value={answers.typed.get(id) ?? ''}
      disabled={disabled}
      autoFocus={writesNext}
      onChange={text => onChange(type(answers, question, text))}
      onEnter={onEnter}
    />
  )
  return (
    <>
      {options.length === 0 && allowCustom && ownWords}
      <View role={multiSelect ? 'group' : 'radiogroup'} aria-label={prompt} style={styles.options}>
        <Rows>
          {options.map((option, i) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: two options may say the same
            <View key={i}>
              <OptionRow
                option={option}
                several={multiSelect}
                checked={isChosen(answers, question, option.id)}
                disabled={disabled}
                onPress={() => {
                  haptics.selection()
                  setWritesNext(isFocusFree())
                  onChange(choose(answers, question, option.id))
                }}
              />
              {option.id === customId && answersInOwnWords(answers, question) && (
                <View style={styles.underOption}>{ownWords}</View>
              )}
            </View>
          ))}
        </Rows>
      </View>
    </>
  )
}

interface OwnWordsProps {
  value: string
  disabled: boolean
  /** It has just been chosen. */
  autoFocus: boolean
  onChange: (text: string) => void
  onEnter: () => void
}

function OwnWords({ value, disabled, autoFocus, onChange, onEnter }: OwnWordsProps) {
  const t = useT()
  const styles = useStyles()
  return (
    <AppTextInput
      multiline
      editable={!disabled}
      autoFocus={autoFocus}
      value={value}
      // Chosen before the keyboard rises, which would leave it below the edge.
      onFocus={() => {
        if (!value && !disabled) onChange('')
      }}
      onChangeText={onChange}
      {...actsOnEnter(onEnter)}
      placeholder={t('Type your answer')}
      accessibilityLabel={t('Type your answer')}
      style={styles.input}
    />
  )
}

const useStyles = themedStyles(colors => ({
  beside: { flexDirection: 'row', gap: space.xxl },
  half: { flex: 1, gap: space.md },
  rest: { flexShrink: 1 },
  content: { gap: space.md },
  options: { gap: space.xxs },
  underOption: { marginTop: space.sm, marginLeft: OPTION_LABEL_INSET },
  input: {
    ...typography.ui,
    maxHeight: 120,
    paddingHorizontal: space.lg,
    paddingVertical: space.md,
    color: colors.ink,
    borderWidth: 1,
    borderColor: colors.hairline,
    borderRadius: radii.card,
    backgroundColor: colors.panel,
    ...RADIUS_CURVE,
    // Browsers would draw a second box inside this one.
    outlineStyle: 'solid',
    outlineWidth: 0,
  },
  footer: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'flex-end',
    gap: space.lg,
  },
}))
