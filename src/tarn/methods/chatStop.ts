// Stops the agent in a chat. The methods that stop rooms, task runs or all work are in the modules of their areas.
import type { Computer } from '../adapter/computer'
import type { FeatureModule } from '../adapter/featureModule'
import { stopChat } from '../stopping/stopChat'

export const chatStopModule = {
  methods: {
    /** Resolves once the computer has confirmed the stop, however long that takes. */
    'session.cancel': (
      computer: Computer,
      { conversationId, pressedAt }: { conversationId: string; pressedAt?: number },
    ) => stopChat(computer, conversationId, pressedAt),
  },
} satisfies FeatureModule
