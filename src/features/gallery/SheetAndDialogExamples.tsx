/*
 * Lays out buttons that open sheets and dialogs, and a small box for trying gestures. A sheet
 * example owns its open flag: its button sets the flag, and the sheet asks through a callback for
 * it to be cleared. Dialogs need no state here, since they are opened by plain function calls and
 * their answers are dropped.
 */
import { useState } from 'react'
import { Pressable, View } from 'react-native'
import { ask, chooseAction, reportFailure, tell } from '@/ui/dialogs/dialogQueue'
import { promptText } from '@/ui/dialogs/TextPromptHost'
import { PinchPage } from '@/ui/gestures/PinchPage'
import { ScrollView } from '@/ui/lists/ScrollView'
import { BottomSheet, type SheetDetents } from '@/ui/sheets/BottomSheet'
import { ModalSheet } from '@/ui/sheets/ModalSheet'
import { ModalWindow } from '@/ui/sheets/ModalWindow'
import { AppText } from '@/ui/text/AppText'
import { radii, space, useColors } from '@/ui/theme/theme'
import { ComponentExample } from './ComponentExample'

/**
 * The number makes a line distinct, which lets the text itself serve as the React key. Latin and
 * Chinese script stand side by side in it.
 */
const LINES = Array.from({ length: 40 }, (_, i) => `Line ${i + 1} · 第 ${i + 1} 行`)

/**
 * The label is both the visible text and the accessibility label, so a screen reader announces
 * what is on the button.
 */
function TextButton({ label, onPress }: { label: string; onPress: () => void }) {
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

function SheetExample({ label, detents, lines }: { label: string; detents?: SheetDetents; lines: number }) {
  const [open, setOpen] = useState(false)
  return (
    <>
      <TextButton label={label} onPress={() => setOpen(true)} />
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
          <TextButton
            label="Ask over the sheet"
            onPress={() => void ask({ title: 'Sure?', confirm: 'Yes' })}
          />
        </ScrollView>
      </BottomSheet>
    </>
  )
}

/**
 * The empty onClose ignores the sheet's requests to close, so open stays true after a drag. The
 * button inside is the one way to clear it; without that button the sheet could not be closed from
 * here.
 */
function UndismissableSheetExample() {
  const [open, setOpen] = useState(false)
  return (
    <>
      <TextButton label="A sheet that stays" onPress={() => setOpen(true)} />
      <BottomSheet open={open} onClose={() => {}} title="Drag me: I come back" testID="gallery-stubborn">
        <TextButton label="Let it go" onPress={() => setOpen(false)} />
      </BottomSheet>
    </>
  )
}

/** In the app, this kind of sheet is opened through a route. The gallery shows it in a modal window instead. */
function ModalSheetExample() {
  const [open, setOpen] = useState(false)
  // Window and sheet share this callback, so a request from either removes both. They are mounted
  // only while open is true, whereas the BottomSheet examples stay mounted and are told through a
  // prop.
  const close = () => setOpen(false)
  return (
    <>
      <TextButton label="A sheet for a page" onPress={() => setOpen(true)} />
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
 * Swiping the pinch box down shows a notice and leaves the box in place, since no state changes
 * here. Rename in the menu calls promptText from the action of a dialog, which tries one dialog
 * following another. The failure example passes a readable heading and an Error separately, so the
 * technical text stays apart from the sentence meant for the user.
 */
export function SheetAndDialogExamples() {
  return (
    <>
      <ComponentExample name="Sheets">
        <SheetExample label="As high as its content" lines={4} />
        <SheetExample label="Two heights" lines={40} detents={[0.55, 0.92]} />
        <UndismissableSheetExample />
        <ModalSheetExample />
      </ComponentExample>
      <ComponentExample name="Pinch, double tap, swipe down">
        <View style={{ height: 120, overflow: 'hidden', borderRadius: radii.card }}>
          <PinchPage width={358} height={120} onSwipeDownClose={() => tell('Closed')}>
            <AppText variant="pageTitle" style={{ padding: space.xxl }}>
              Zoom me 放大
            </AppText>
          </PinchPage>
        </View>
      </ComponentExample>
      <ComponentExample name="Dialogs">
        <TextButton label="Notice" onPress={() => tell('Saved', 'Your computer keeps a copy.')} />
        <TextButton
          label="Question"
          onPress={() => void ask({ title: 'Delete this chat?', confirm: 'Delete', destructive: true })}
        />
        <TextButton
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
        <TextButton
          label="Failure"
          onPress={() =>
            reportFailure("The chat wasn't deleted", new Error('SQLITE_BUSY: database is locked'))
          }
        />
        <TextButton
          label="One line of text"
          onPress={() =>
            void promptText({ title: 'Rename chat', initial: 'Fix the login page', confirm: 'Rename' })
          }
        />
      </ComponentExample>
    </>
  )
}
