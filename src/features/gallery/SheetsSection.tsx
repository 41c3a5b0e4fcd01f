import { useState } from 'react'
import { Pressable, ScrollView } from 'react-native'
import { ask, chooseAction, reportFailure, tell } from '@/ui/dialogs/dialogQueue'
import { promptText } from '@/ui/dialogs/TextPrompt'
import { BottomSheet, type SheetDetents } from '@/ui/sheets/BottomSheet'
import { AppText } from '@/ui/text/AppText'
import { radii, space, useColors } from '@/ui/theme/theme'
import { Specimen } from './Specimen'

const LINES = Array.from({ length: 40 }, (_, i) => `Line ${i + 1} · 第 ${i + 1} 行`)

function Opener({ label, onPress }: { label: string; onPress: () => void }) {
  const colors = useColors()
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      onPress={onPress}
      style={{ padding: space.lg, borderRadius: radii.control, backgroundColor: colors.fillSecondary }}
    >
      <AppText variant="uiMedium">{label}</AppText>
    </Pressable>
  )
}

function SheetSpecimen({ label, detents, lines }: { label: string; detents?: SheetDetents; lines: number }) {
  const [open, setOpen] = useState(false)
  return (
    <>
      <Opener label={label} onPress={() => setOpen(true)} />
      <BottomSheet
        open={open}
        onClose={() => setOpen(false)}
        title={label}
        detents={detents}
        testID="gallery-sheet"
      >
        <ScrollView contentContainerStyle={{ padding: space.xl, gap: space.lg }}>
          {LINES.slice(0, lines).map(line => (
            <AppText key={line}>{line}</AppText>
          ))}
          <Opener label="Ask over the sheet" onPress={() => void ask({ title: 'Sure?', confirm: 'Yes' })} />
        </ScrollView>
      </BottomSheet>
    </>
  )
}

function StubbornSheet() {
  const [open, setOpen] = useState(false)
  return (
    <>
      <Opener label="A sheet that stays" onPress={() => setOpen(true)} />
      <BottomSheet open={open} onClose={() => {}} title="Drag me: I come back" testID="gallery-stubborn">
        <Opener label="Let it go" onPress={() => setOpen(false)} />
      </BottomSheet>
    </>
  )
}

export function SheetsSection() {
  return (
    <>
      <Specimen name="Sheets">
        <SheetSpecimen label="As high as its content" lines={4} />
        <SheetSpecimen label="Two heights" lines={40} detents={[0.55, 0.92]} />
        <StubbornSheet />
      </Specimen>
      <Specimen name="Dialogs">
        <Opener label="Notice" onPress={() => tell('Saved', 'Your computer keeps a copy.')} />
        <Opener
          label="Question"
          onPress={() => void ask({ title: 'Delete this chat?', confirm: 'Delete', destructive: true })}
        />
        <Opener
          label="Menu"
          onPress={() =>
            chooseAction({
              title: 'Chat',
              actions: [
                { label: 'Rename', onPress: () => void promptText({ title: 'New name', confirm: 'Rename' }) },
                { label: 'Delete', destructive: true, onPress: () => {} },
              ],
            })
          }
        />
        <Opener
          label="Failure"
          onPress={() =>
            reportFailure("The chat wasn't deleted", new Error('SQLITE_BUSY: database is locked'))
          }
        />
        <Opener
          label="One line of text"
          onPress={() =>
            void promptText({ title: 'Rename chat', initial: 'Fix the login page', confirm: 'Rename' })
          }
        />
      </Specimen>
    </>
  )
}
