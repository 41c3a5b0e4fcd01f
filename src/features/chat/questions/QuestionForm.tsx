// Form for an agent's questions. The user answers them one by one, and all answers are sent together.
import { type ReactNode, type RefObject, use, useEffect, useRef, useState } from 'react'
import { useWindowDimensions, View } from 'react-native'
import { ComposerFocus } from '@/features/composer/api/ComposerSeamsProvider'
import { useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import { useT } from '@/i18n'
import { canAutoFocus } from '@/platform/autoFocus'
import { submitOnEnterProps } from '@/platform/enterKeyProps'
import { useIsWindowResizedByKeyboard } from '@/platform/keyboard'
import { useOverlayFocusProps } from '@/platform/overlayFocusProps'
import type { PromptQuestion, QuestionPrompt } from '@/tarn/conversation/conversationTypes'
import { FadingScrollView, type ScrollViewHandle } from '@/ui/consent/FadingScrollView'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { LazyRows } from '@/ui/lists/LazyRows'
import { AppText } from '@/ui/text/AppText'
import { AppTextInput } from '@/ui/text/AppTextInput'
import { RADIUS_CURVE, radii, space, tabularNums, themedStyles, typography } from '@/ui/theme/theme'
import { AnswerCountdown } from './AnswerCountdown'
import { ANSWER_OPTION_LABEL_INSET, AnswerOptionRow } from './AnswerOptionRow'
import {
  buildReply,
  chooseOption,
  clearQuestionAnswer,
  findCustomAnswerOptionId,
  hasCustomAnswer,
  isOptionChosen,
  isQuestionAnswered,
  optionsWithCustomAnswer,
  type QuestionAnswers,
  setCustomAnswer,
} from './answers'
import { QuestionCardFrame, QuestionCardHeading } from './QuestionCardFrame'
import type { QuestionCardLayout } from './useQuestionCardLayout'
import { createPromptKey, useStoredQuestionAnswers } from './useStoredQuestionAnswers'
import { type SentState, useSubmitAnswer } from './useSubmitAnswer'

const MAX_BODY_HEIGHT = 300
const MAX_BODY_SHARE = 0.35

interface QuestionFormProps {
  conversationId: string
  prompt: QuestionPrompt
  /** The conversation whose screen shows the card. In a room, it can differ from `conversationId`. */
  hostConversationId: string
  sentState: SentState
  layout: QuestionCardLayout
  /**
   * Buttons that switch between several waiting prompts. Set only in the side-by-side layout, because the other layout
   * shows them outside the card.
   */
  stepper: ReactNode
  /** False while an approval is also waiting, because a message wouldn't reach the agent. */
  canReplyInChat: boolean
}

export function QuestionForm(props: QuestionFormProps) {
  const { conversationId, prompt, hostConversationId: hostId, sentState, stepper, canReplyInChat } = props
  const { isSideBySide, shouldScrollCard } = props.layout
  const t = useT()
  const styles = useStyles()
  const window = useWindowDimensions()
  const isWindowResizedByKeyboard = useIsWindowResizedByKeyboard()
  const focusComposer = use(ComposerFocus)
  /** Removes the hint that "Reply in chat" shows in the composer. */
  const removeHint = useRef(() => {})
  useEffect(() => () => removeHint.current(), [])
  const keepOpen = useKeepQuestionOpen(conversationId, prompt)
  const promptKey = createPromptKey(prompt)
  const { isSent, isLocked, answer } = useSubmitAnswer(conversationId, prompt, promptKey, sentState)
  /** The button that was pressed. It shows an activity indicator while the answers are being sent. */
  const [pressedButton, setPressedButton] = useState<'skip' | 'send'>('send')
  const { step, answers, change, keepUntilSent } = useStoredQuestionAnswers(hostId, promptKey)
  const body = useRef<ScrollViewHandle>(null)
  const card = useRef<ScrollViewHandle>(null)
  const isTouched = useRef(false)
  const [hasStepped, setHasStepped] = useState(false)
  const { questions, autoResolveAt } = prompt
  const questionIndex = Math.min(step, questions.length - 1)
  const question = questions[questionIndex]
  if (!question) return null
  const isLast = questionIndex === questions.length - 1

  /** Scrolls to the field for a custom answer, which may be below the visible part of the card. */
  const scrollToCustomAnswer = ({ current }: RefObject<ScrollViewHandle | null>) => {
    // In the side-by-side layout, a question without options shows this field at the top, so there is nothing to scroll
    // to.
    const comesLast = !isSideBySide || question.options.length > 0
    // Don't animate if the browser also scrolls the field above its keyboard, because it would interrupt the animation.
    const animated = !isWindowResizedByKeyboard
    if (comesLast && hasCustomAnswer(answers, question)) current?.scrollToEnd({ animated })
  }
  const stepTo = (next: number, newAnswers = answers) => {
    setHasStepped(true)
    change({ answers: newAnswers, step: next })
  }
  const submitStep = (button: typeof pressedButton, newAnswers: QuestionAnswers) => {
    setPressedButton(button)
    if (isLast)
      void keepUntilSent(answer(buildReply(questions, newAnswers)), {
        step: questionIndex,
        answers: newAnswers,
      })
    else stepTo(questionIndex + 1, newAnswers)
  }
  const canSend = !isLocked && isQuestionAnswered(answers, question)
  const send = () => canSend && submitStep('send', answers)
  const heading = (
    <QuestionCardHeading
      icon="circleQuestion"
      title={question.header?.trim() || prompt.title?.trim() || t('Question')}
    >
      {questions.length > 1 && (
        <AppText variant="caption" tone="inkSecondary" style={tabularNums}>
          {t('{index} of {total}', { index: questionIndex + 1, total: questions.length })}
        </AppText>
      )}
      <PillButton
        // Create a new button for each question. Otherwise a double tap could skip two questions.
        key={questionIndex}
        variant="link"
        label={t('Skip')}
        busy={isSent && pressedButton === 'skip'}
        disabled={isLocked}
        onPress={() => submitStep('skip', clearQuestionAnswer(answers, question))}
      />
    </QuestionCardHeading>
  )
  const bodyHeight = shouldScrollCard ? undefined : Math.min(MAX_BODY_HEIGHT, MAX_BODY_SHARE * window.height)
  const text = (
    <FadingScrollView
      key={`asked ${questionIndex}`}
      background="popoverSolid"
      style={bodyHeight !== undefined && { flexShrink: 0, maxHeight: bodyHeight / 2 }}
      contentStyle={styles.content}
    >
      <QuestionText question={question} isNext={hasStepped} />
    </FadingScrollView>
  )
  const choices = (
    <FadingScrollView
      key={questionIndex}
      ref={body}
      background="popoverSolid"
      contentStyle={styles.content}
      onResize={() => scrollToCustomAnswer(body)}
    >
      <QuestionOptions
        question={question}
        answers={answers}
        disabled={isSent}
        onChange={newAnswers => change({ answers: newAnswers })}
        onEnter={send}
      />
    </FadingScrollView>
  )
  const footer = (
    <>
      {autoResolveAt !== undefined && <AnswerCountdown until={autoResolveAt} />}
      <View key={`after ${questionIndex}`} style={styles.footer}>
        {questionIndex > 0 && (
          <PillButton
            variant="link"
            label={t('Back')}
            disabled={isSent}
            onPress={() => stepTo(questionIndex - 1)}
          />
        )}
        {focusComposer && canReplyInChat && (
          <PillButton
            variant="link"
            label={t('Reply in chat')}
            disabled={isSent}
            onPress={() => {
              haptics.selection()
              removeHint.current = focusComposer()
            }}
          />
        )}
        <PillButton
          variant="strong"
          label={isLast ? t('Send') : t('Continue')}
          busy={isSent && pressedButton === 'send'}
          disabled={!canSend}
          onPress={send}
        />
      </View>
    </>
  )
  return (
    <QuestionCardFrame
      ref={card}
      onTouch={() => {
        isTouched.current = true
        keepOpen()
      }}
      // Until the user has touched the card, keep the question in view instead of scrolling to the custom answer.
      onResize={() => isTouched.current && scrollToCustomAnswer(card)}
    >
      {!isSideBySide && heading}
      {/* Both layouts use the same views. If the field were recreated when the keyboard opens or the phone rotates, it
          would lose the focus and the keyboard. */}
      <View style={isSideBySide ? styles.beside : [styles.content, { maxHeight: bodyHeight }]}>
        <View style={isSideBySide && styles.half}>
          {isSideBySide && heading}
          {text}
          {isSideBySide && footer}
        </View>
        <View style={isSideBySide ? styles.half : styles.rest}>
          {stepper}
          {choices}
        </View>
      </View>
      {!isSideBySide && footer}
    </QuestionCardFrame>
  )
}

/**
 * Returns a function that asks the computer to keep the question open beyond its time limit. Further calls do nothing,
 * unless the request has failed.
 */
function useKeepQuestionOpen(conversationId: string, { requestId, autoResolveAt }: QuestionPrompt) {
  const keepQuestionOpen = useWorkspaceSelector(workspace => workspace.keepQuestionOpen)
  const isRequested = useRef(false)
  return () => {
    if (autoResolveAt === undefined || isRequested.current) return
    isRequested.current = true
    keepQuestionOpen(conversationId, requestId).catch(() => {
      isRequested.current = false
    })
  }
}

interface QuestionTextProps {
  question: PromptQuestion
  /**
   * True if the user has come here from another question. The text then takes the focus, because the button that was
   * pressed is gone.
   */
  isNext: boolean
}

function QuestionText({ question: { prompt, multiSelect }, isNext }: QuestionTextProps) {
  const t = useT()
  const styles = useStyles()
  return (
    <View {...useOverlayFocusProps(isNext)} role={isNext ? undefined : 'alert'} style={styles.content}>
      <AppText tone="ink">{prompt}</AppText>
      {multiSelect && (
        <AppText variant="caption" tone="inkSecondary">
          {t('Select all that apply')}
        </AppText>
      )}
    </View>
  )
}

interface QuestionOptionsProps {
  question: PromptQuestion
  answers: QuestionAnswers
  disabled: boolean
  onChange: (answers: QuestionAnswers) => void
  /** Called when the user presses Enter in the field for a custom answer. */
  onEnter: () => void
}

function QuestionOptions({ question, answers, disabled, onChange, onEnter }: QuestionOptionsProps) {
  const t = useT()
  const styles = useStyles()
  const { id, prompt, multiSelect, allowCustom } = question
  const options = optionsWithCustomAnswer(question, t('Other'))
  const customId = findCustomAnswerOptionId(question)
  const [shouldFocusCustom, setShouldFocusCustom] = useState(false)
  const customAnswerField = (
    <CustomAnswerField
      value={answers.typed.get(id) ?? ''}
      disabled={disabled}
      autoFocus={shouldFocusCustom}
      onChange={text => onChange(setCustomAnswer(answers, question, text))}
      onEnter={onEnter}
    />
  )
  return (
    <>
      {options.length === 0 && allowCustom && customAnswerField}
      <View role={multiSelect ? 'group' : 'radiogroup'} aria-label={prompt} style={styles.options}>
        <LazyRows>
          {options.map((option, i) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: two options can have the same text
            <View key={i}>
              <AnswerOptionRow
                option={option}
                isMultiSelect={multiSelect}
                checked={isOptionChosen(answers, question, option.id)}
                disabled={disabled}
                onPress={() => {
                  haptics.selection()
                  setShouldFocusCustom(canAutoFocus())
                  onChange(chooseOption(answers, question, option.id))
                }}
              />
              {option.id === customId && hasCustomAnswer(answers, question) && (
                <View style={styles.underOption}>{customAnswerField}</View>
              )}
            </View>
          ))}
        </LazyRows>
      </View>
    </>
  )
}

interface CustomAnswerFieldProps {
  value: string
  disabled: boolean
  /** True if the user has just chosen the option that this field belongs to. */
  autoFocus: boolean
  onChange: (text: string) => void
  onEnter: () => void
}

function CustomAnswerField({ value, disabled, autoFocus, onChange, onEnter }: CustomAnswerFieldProps) {
  const t = useT()
  const styles = useStyles()
  return (
    <AppTextInput
      multiline
      editable={!disabled}
      autoFocus={autoFocus}
      value={value}
      // Choose the custom answer as soon as its field gets the focus. The card then scrolls to the field, so that the
      // keyboard doesn't cover it.
      onFocus={() => {
        if (!value && !disabled) onChange('')
      }}
      onChangeText={onChange}
      {...submitOnEnterProps(onEnter)}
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
  underOption: { marginTop: space.sm, marginLeft: ANSWER_OPTION_LABEL_INSET },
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
    // Hide the focus outline, which browsers would draw inside the border.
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
