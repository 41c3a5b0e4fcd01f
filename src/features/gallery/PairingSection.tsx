/*
 * Draws the welcome screen in a labelled frame for each entry of a table of props, and below them
 * a button whose flag opens the sheet for pasting a link.
 */
import { useState } from 'react'
import { View } from 'react-native'
import { PairingLinkSheet } from '@/features/root/pairing/PairingLinkSheet'
import { LoginButton, Welcome, type WelcomeProps } from '@/features/root/pairing/Welcome'
import { radii } from '@/ui/theme/theme'
import { Specimen } from './Specimen'

const nothing = () => {}
/**
 * An entry is spread after error={null} and working={false}, so it names just what differs:
 * 'Connecting' sets working to true and keeps error null. The names also serve as React keys and
 * must stay distinct.
 */
const STATES: readonly (readonly [name: string, state: Partial<WelcomeProps>])[] = [
  ['First start', {}],
  ['Connecting', { working: true }],
  [
    'Refused, with chats to go back to',
    {
      error: 'This code was already used or has expired. Show a new one on your computer.',
      onCancel: nothing,
      hasChats: true,
    },
  ],
  ['Sign-out not finished', { error: 'Sign-out is not finished.', onRetrySignOut: nothing }],
]

export function PairingSection() {
  // Connecting and dismissing both merely clear this flag; whatever onConnect is handed is
  // dropped.
  const [pasting, setPasting] = useState(false)
  return (
    <>
      {STATES.map(([name, state]) => (
        <Specimen key={name} name={name}>
          <View style={{ height: 720, marginHorizontal: -16, borderRadius: radii.card, overflow: 'hidden' }}>
            <Welcome error={null} working={false} onStart={nothing} {...state} />
          </View>
        </Specimen>
      ))}
      <LoginButton label="Paste a link" onPress={() => setPasting(true)} />
      <PairingLinkSheet
        isPresented={pasting}
        onDismiss={() => setPasting(false)}
        onConnect={() => setPasting(false)}
      />
    </>
  )
}
