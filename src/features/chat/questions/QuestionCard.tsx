// Card for what an agent is waiting for: an approval, or answers to its questions. If several prompts are waiting, the
// card shows one at a time.
import { useState } from 'react'
import { View } from 'react-native'
import { type DisplayedQuestion, useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import type { QuestionPrompt } from '@/tarn/conversation/conversationTypes'
import { waitsForApproval } from '@/tarn/conversation/question'
import { space } from '@/ui/theme/theme'
import { AnswerOnComputerCard } from './AnswerOnComputerCard'
import { ApprovalCard } from './ApprovalCard'
import { approvalOf } from './approvalRequest'
import { QuestionForm } from './QuestionForm'
import { Stepper } from './Stepper'
import { useQuestionCardLayout } from './useQuestionCardLayout'
import { createPromptKey } from './useStoredQuestionAnswers'
import type { SentState } from './useSubmitAnswer'

interface QuestionCardProps {
  conversationId: string
  prompt: DisplayedQuestion
  /**
   * Id of the conversation in which the card is shown. It differs from `conversationId` if a room shows a question from
   * one of its Tarnbots.
   */
  hostConversationId?: string
}

export function QuestionCard({
  conversationId,
  prompt,
  hostConversationId = conversationId,
}: QuestionCardProps) {
  const folder = useWorkspaceSelector(({ sessions, routeProjects }) => {
    const chat = sessions.find(({ id }) => id === conversationId)
    const project = routeProjects.find(({ id }) => id === chat?.projectId)
    // The card shows paths relative to this folder. Undefined for a chat without a project (`container`), because the
    // user doesn't know the folder in which it works.
    return chat?.worktreePath ?? (project?.container ? undefined : project?.path)
  })
  const layout = useQuestionCardLayout()
  const [selectedId, setSelectedId] = useState<string | null>(null)
  const { queue = [], displayId } = prompt
  const index = Math.max(
    0,
    queue.findIndex(({ requestId }) => requestId === selectedId),
  )
  const hasSeveral = queue.length > 1
  const shownPrompt = (hasSeveral && queue[index]) || prompt
  const stepper = hasSeveral && (
    <Stepper
      index={index}
      total={queue.length}
      onStep={next => setSelectedId(queue[next]?.requestId ?? null)}
    />
  )
  const approval = approvalOf(shownPrompt, folder, layout.targetSize)
  // The key changes with the prompt, so that a new prompt doesn't inherit the card's state from the previous one.
  const createKey = (each: QuestionPrompt) =>
    JSON.stringify([conversationId, displayId, createPromptKey(each)])
  const key = createKey(shownPrompt)
  const sentState = useSentState(key, (hasSeveral ? queue : [prompt]).map(createKey))
  if (shownPrompt.questions.length === 0)
    return <AnswerOnComputerCard prompt={shownPrompt} stepper={stepper} />
  if (approval) {
    return (
      <ApprovalCard
        key={key}
        conversationId={conversationId}
        prompt={shownPrompt}
        approval={approval}
        sentState={sentState}
        layout={layout}
        stepper={stepper}
      />
    )
  }
  return (
    <>
      {stepper && !layout.isSideBySide && (
        <View style={{ marginHorizontal: space.xxl, marginBottom: space.md }}>{stepper}</View>
      )}
      <QuestionForm
        key={key}
        conversationId={conversationId}
        prompt={shownPrompt}
        hostConversationId={hostConversationId}
        sentState={sentState}
        layout={layout}
        stepper={layout.isSideBySide && stepper}
        canReplyInChat={!waitsForApproval(prompt)}
      />
    </>
  )
}

/**
 * Whether an answer to the shown prompt was sent. This is stored for all waiting prompts, because the user can step to
 * another one and back before the computer removes the answered prompt.
 */
function useSentState(shownKey: string, waitingKeys: readonly string[]): SentState {
  const [sentKeys, setSentKeys] = useState<readonly string[]>([])
  // An agent may ask the same question again later.
  if (sentKeys.some(key => !waitingKeys.includes(key)))
    setSentKeys(sentKeys.filter(key => waitingKeys.includes(key)))
  return {
    isSent: sentKeys.includes(shownKey),
    setIsSent: isSent =>
      setSentKeys(keys => [...keys.filter(key => key !== shownKey), ...(isSent ? [shownKey] : [])]),
  }
}
