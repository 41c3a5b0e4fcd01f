/*
 * Checks that a title formatter made on one page leaves titles unchanged there, but adds the
 * chat's name once the page has changed.
 */
import { expect, test, vi } from 'vitest'
import { markPageChanged } from '@/ui/navigation/navigateIfStillOnPage'
import { trackChatTitle } from './chatDialogTitles'

vi.mock('expo-router', () => ({ router: {} }))

test('a dialog names its chat once the user is on another page', () => {
  const formatTitle = trackChatTitle('Fix login')
  expect(formatTitle('Message not sent')).toBe('Message not sent')
  markPageChanged()
  expect(formatTitle('Message not sent')).toBe('“Fix login”: Message not sent')
})
