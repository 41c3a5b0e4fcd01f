/*
 * Gathers sheets, a gesture box and dialogs behind buttons, so that they can be tried by hand.
 * Whether a sheet is open is held in the component that draws it, next to its button, so opening
 * one leaves the others as they are. Dialogs go through imported functions instead and keep
 * nothing here; what the user answers is not used.
 */
import { useState } from 'react'
import { Pressable, View } from 'react-native'
import { ask, chooseAction, reportFailure, tell } from '@/ui/dialogs/dialogQueue'
import { promptText } from '@/ui/dialogs/TextPrompt'
import { PinchPage } from '@/ui/gestures/PinchPage'
import { ScrollView } from '@/ui/lists/ScrollView'
import { BottomSheet, type SheetDetents } from '@/ui/sheets/BottomSheet'
import { ModalSheet } from '@/ui/sheets/ModalSheet'
import { ModalWindow } from '@/ui/sheets/ModalWindow'
import { AppText } from '@/ui/text/AppText'
import { radii, space, useColors } from '@/ui/theme/theme'
import { Specimen } from './Specimen'

/**
 * Counting starts at 1 and the texts differ, so they can be React keys. Repeated texts would clash
 * as keys.
 */
const LINES = Array.from({ length: 40 }, (_, i) => `Line ${i + 1} · 第 ${i + 1} 行`)

/**
 * The colours come from a hook, so this has to be a component and cannot become a plain helper
 * called in a loop or a condition.
 */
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

/**
 * The number of lines decides how much there is to scroll: 4 make a short sheet, while 40 use the
 * whole list. The detents 0.55 and 0.92 go with the long one; leaving them out passes undefined to
 * BottomSheet. The question at the end is asked without closing the sheet first, to show a dialog
 * on top of it.
 */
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

/**
 * Here the parent refuses to close: onClose does nothing, so open remains true whatever the sheet
 * reports. Keep the button inside, as it is what sets the flag to false.
 */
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

/** Screens open this one by their address; here it stands in a window of its own. */
function PageSheet() {
  const [open, setOpen] = useState(false)
  // Passed to the window and to the sheet within it, because either may ask to close. Clearing the
  // flag unmounts the two together, so whatever state they hold is gone before the next opening.
  const close = () => setOpen(false)
  return (
    <>
      <Opener label="A sheet for a page" onPress={() => setOpen(true)} />
      {open && (
        <ModalWindow label="A page" onRequestClose={close}>
          <ModalSheet onClose={close}>
            <AppText variant="title" style={{ padding: space.xl }}>
              A page
            </AppText>
          </ModalSheet>
        </ModalWindow>
      )}
    </>
  )
}

/**
 * The pinch box has a fixed height of 120, equal to the height given to PinchPage, and clips what
 * grows beyond it; change both numbers together. Its close gesture just shows a notice. In the
 * menu, Rename leads on to a text prompt, while Delete has an empty action and removes nothing.
 * The void before ask and promptText marks their results as deliberately unused.
 */
export function SheetsSection() {
  return (
    <>
      <Specimen name="Sheets">
        <SheetSpecimen label="As high as its content" lines={4} />
        <SheetSpecimen label="Two heights" lines={40} detents={[0.55, 0.92]} />
        <StubbornSheet />
        <PageSheet />
      </Specimen>
      <Specimen name="Pinch, double tap, swipe down">
        <View style={{ height: 120, overflow: 'hidden', borderRadius: radii.card }}>
          <PinchPage width={358} height={120} onSwipeDownClose={() => tell('Closed')}>
            <AppText variant="pageTitle" style={{ padding: space.xxl }}>
              Zoom me 放大
            </AppText>
          </PinchPage>
        </View>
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
              message: 'Nobody wrote in it since Monday.',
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
