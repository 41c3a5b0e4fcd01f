// The stop of a chat, as screens press it. Those of rooms, of tasks' runs and of everything stand with their areas.
import type { Computer } from '../adapter/computer'
import type { FeatureModule } from '../adapter/featureModule'
import { stopChat } from '../stopping/stopChat'

export const chatStopModule = {
  methods: {
    /** Resolves once the computer has confirmed it, however long that takes. */
    'session.cancel': (
      computer: Computer,
      { conversationId, pressedAt }: { conversationId: string; pressedAt?: number },
    ) => stopChat(computer, conversationId, pressedAt),
  },
} satisfies FeatureModule
