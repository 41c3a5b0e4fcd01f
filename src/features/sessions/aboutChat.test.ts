import { expect, test, vi } from 'vitest'
import { beginVisit } from '@/ui/navigation/fromHere'
import { aboutChat } from './aboutChat'

vi.mock('expo-router', () => ({ router: {} }))

test('a dialog names its chat once the user is on another page', () => {
  const titled = aboutChat('Fix login')
  expect(titled('Message not sent')).toBe('Message not sent')
  beginVisit()
  expect(titled('Message not sent')).toBe('“Fix login”: Message not sent')
})
