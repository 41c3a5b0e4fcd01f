/*
 * Puts the task sheet, the time row and the cron editor on show, keeping their values in local
 * state so that they respond to input.
 */
import { useState } from 'react'
import { CronEditor } from '@/features/automations/form/CronEditor'
import { TaskFormSheet } from '@/features/automations/form/TaskFormSheet'
import { TimeRow } from '@/features/automations/form/TimeRow'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { PillButton } from '@/ui/forms/PillButton'
import { Specimen } from './Specimen'

/**
 * Each use has its own value, so editing one expression leaves the other alone. A changed text
 * prop would not replace what was typed.
 */
function Cron({ text, timezone = 'Europe/Berlin' }: { text: string; timezone?: string }) {
  const [value, setValue] = useState(text)
  return <CronEditor value={value} timezone={timezone} onChange={setValue} />
}

/**
 * The flag belongs to this component, so opening the sheet does not render the other examples
 * again.
 */
function Sheet() {
  const [open, setOpen] = useState(false)
  return (
    <>
      <PillButton label="New task" onPress={() => setOpen(true)} />
      <TaskFormSheet open={open} onClose={() => setOpen(false)} />
    </>
  )
}

/**
 * The second expression is wrong on purpose: minutes run from 0 to 59, and it asks for 61.
 * Correcting it would leave the editor's fault display without an example.
 */
export function TaskFormSection() {
  const [time, setTime] = useState('09:00')
  return (
    <>
      <Specimen name="A task is made in a sheet">
        <Sheet />
      </Specimen>
      <Specimen name="A time of the day">
        <ChoiceCard>
          <TimeRow value={time} onChange={setTime} />
        </ChoiceCard>
      </Specimen>
      <Specimen name="A schedule as a cron expression">
        <Cron text="0 9 * * 1-5" />
      </Specimen>
      <Specimen name="One with a fault">
        <Cron text="61 9 * * *" />
      </Specimen>
    </>
  )
}
