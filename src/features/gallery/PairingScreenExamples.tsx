/*
 * Shows the welcome screen in the states it can pass through while pairing and signing out,
 * followed by the sheet for pasting a link. The states are plain data laid over common defaults,
 * so a further one needs just another entry in the table.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { PairingLinkSheet } from '@/features/root/pairing/PairingLinkSheet'
import { LoginButton, Welcome, type WelcomeProps } from '@/features/root/pairing/Welcome'
import { radii } from '@/ui/theme/theme'
import { ComponentExample } from './ComponentExample'

const noop = () => {}
/**
 * An entry lists what differs from the defaults below, where its props are spread last.
 * "Connecting" thus gets `working: true` and keeps `error: null`. Names also serve as React keys
 * and must be unique.
 */
const WELCOME_STATES: readonly (readonly [name: string, state: Partial<WelcomeProps>])[] = [
  ['First start', {}],
  ['Connecting', { working: true }],
  [
    'Refused, with chats to go back to',
    {
      error: 'This code was already used or has expired. Show a new one on your computer.',
      onCancel: noop,
      hasChats: true,
    },
  ],
  ['Signing out', { working: true, isSigningOut: true, onRetrySignOut: noop }],
  ['Sign-out not finished', { error: 'Sign-out is not finished.', onRetrySignOut: noop }],
  ['Connecting after an unfinished sign-out', { working: true, onRetrySignOut: noop }],
]

export function PairingScreenExamples() {
  // Connecting and dismissing both just close the sheet, so a pasted link isn't used.
  const [isLinkSheetOpen, setLinkSheetOpen] = useState(false)
  return (
    <>
      {WELCOME_STATES.map(([name, state]) => (
        <ComponentExample key={name} name={name}>
          <View style={{ height: 720, marginHorizontal: -16, borderRadius: radii.card, overflow: 'hidden' }}>
            <Welcome error={null} working={false} onStart={noop} {...state} />
          </View>
        </ComponentExample>
      ))}
      <LoginButton label="Paste a link" onPress={() => setLinkSheetOpen(true)} />
      <PairingLinkSheet
        isPresented={isLinkSheetOpen}
        onDismiss={() => setLinkSheetOpen(false)}
        onConnect={() => setLinkSheetOpen(false)}
      />
    </>
  )
}
