// What an agent waits for: consent, or the answers to its questions. Of several prompts one is shown at a time.
import { useState } from 'react'
import { View } from 'react-native'
import { type ShownQuestion, useInWorkspace } from '@/features/sessions/useWorkspace'
import { space } from '@/ui/theme/theme'
import { AnsweredElsewhere } from './AnsweredElsewhere'
import { ApprovalCard } from './ApprovalCard'
import { approvalOf } from './approval'
import { useCardRoom } from './cardRoom'
import { askedIn } from './keptAnswers'
import { QuestionForm } from './QuestionForm'
import { Stepper } from './Stepper'

interface QuestionCardProps {
  conversationId: string
  prompt: ShownQuestion
  /** Where the card stands, unless it is in that conversation. */
  place?: string
}

export function QuestionCard({ conversationId, prompt, place = conversationId }: QuestionCardProps) {
  const folder = useInWorkspace(({ sessions, routeProjects }) => {
    const chat = sessions.find(({ id }) => id === conversationId)
    const project = routeProjects.find(({ id }) => id === chat?.projectId)
    // A chat without a project works in no folder that its user has in mind.
    return chat?.worktreePath ?? (project?.container ? undefined : project?.path)
  })
  const room = useCardRoom()
  const [chosenId, setChosenId] = useState<string | null>(null)
  const { queue = [], displayId } = prompt
  const index = Math.max(
    0,
    queue.findIndex(({ requestId }) => requestId === chosenId),
  )
  const hasSeveral = queue.length > 1
  const shown = (hasSeveral && queue[index]) || prompt
  const stepper = hasSeveral && (
    <Stepper
      index={index}
      total={queue.length}
      onStep={next => setChosenId(queue[next]?.requestId ?? null)}
    />
  )
  const approval = approvalOf(shown, folder, room.target)
  // A new prompt starts afresh.
  const key = JSON.stringify([conversationId, displayId, askedIn(shown)])
  if (shown.questions.length === 0) return <AnsweredElsewhere prompt={shown} stepper={stepper} />
  if (approval) {
    return (
      <ApprovalCard
        key={key}
        conversationId={conversationId}
        prompt={shown}
        approval={approval}
        room={room}
        stepper={stepper}
      />
    )
  }
  return (
    <>
      {stepper && !room.isFlat && (
        <View style={{ marginHorizontal: space.xxl, marginBottom: space.md }}>{stepper}</View>
      )}
      <QuestionForm
        key={key}
        conversationId={conversationId}
        prompt={shown}
        place={place}
        room={room}
        stepper={room.isFlat && stepper}
      />
    </>
  )
}
