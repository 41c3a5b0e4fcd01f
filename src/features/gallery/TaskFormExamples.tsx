/*
 * Shows the pieces of the task form, with state held here so that the time and the cron
 * expressions can really be edited.
 */
import { useState } from 'react'
import { CronEditor } from '@/features/automations/form/CronEditor'
import { TaskFormSheet } from '@/features/automations/form/TaskFormSheet'
import { TimeRow } from '@/features/automations/form/TimeRow'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { PillButton } from '@/ui/forms/PillButton'
import { ComponentExample } from './ComponentExample'

/**
 * The text is just the starting value: useState ignores it after the first render, and edits live
 * in value.
 */
function CronEditorExample({ text, timezone = 'Europe/Berlin' }: { text: string; timezone?: string }) {
  const [value, setValue] = useState(text)
  return <CronEditor value={value} timezone={timezone} onChange={setValue} />
}

/**
 * The sheet stays mounted and is told through open whether to show.
 */
function TaskFormExample() {
  const [open, setOpen] = useState(false)
  return (
    <>
      <PillButton label="New task" onPress={() => setOpen(true)} />
      <TaskFormSheet open={open} onClose={() => setOpen(false)} />
    </>
  )
}

/**
 * '0 9 * * 1-5' means nine o'clock from Monday to Friday. In '61 9 * * *' the minute lies outside
 * 0 to 59, which gives the editor a fault to report.
 */
export function TaskFormExamples() {
  const [time, setTime] = useState('09:00')
  return (
    <>
      <ComponentExample name="A task is made in a sheet">
        <TaskFormExample />
      </ComponentExample>
      <ComponentExample name="A time of the day">
        <ChoiceCard>
          <TimeRow value={time} onChange={setTime} />
        </ChoiceCard>
      </ComponentExample>
      <ComponentExample name="A schedule as a cron expression">
        <CronEditorExample text="0 9 * * 1-5" />
      </ComponentExample>
      <ComponentExample name="One with a fault">
        <CronEditorExample text="61 9 * * *" />
      </ComponentExample>
    </>
  )
}
