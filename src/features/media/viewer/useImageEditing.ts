// Changes the picture on the screen: through the computer's media service, or through the agent of an open chat.
import { useEffect, useState, useSyncExternalStore } from 'react'
import { computerMemory } from '@/features/connection/thisPhone'
import { useConnection } from '@/features/connection/useConnection'
import { useWhenBack } from '@/features/connection/useWhenBack'
import { t } from '@/i18n'
import { EditKeys } from '@/tarn/media/edits/editKeys'
import { type Edit, EditFailed } from '@/tarn/media/edits/imageEdits'
import { serviceEdit } from '@/tarn/media/edits/serviceEdit'
import type { MediaModel } from '@/tarn/media/jobs'
import { getMediaCatalog } from '@/tarn/media/mediaHistory'
import { SharedAnswers } from '@/tarn/media/sharedAnswers'
import { useStableCallback } from '@/ui/useStableCallback'
import { chatEditHandler } from '../chatEdits'
import { pictureEdits } from '../pictureEdits'
import { useMediaClient } from '../useMediaClient'
import { belongsToService, type EditOrder, prepareEdit } from './prepareEdit'
import { idOfPicture } from './versions'

/** `origin` is what all versions of the picture have in common. */
export function usePictureEdits(origin: string) {
  const key = `${useConnection().deviceKey}\n${origin}`
  const read = () => pictureEdits.of(key)
  const state = useSyncExternalStore(pictureEdits.subscribe, read, read)
  const lookAgain = useStableCallback(() => pictureEdits.lookAgain(key))
  useWhenBack(true, lookAgain)
  // biome-ignore lint/correctness/useExhaustiveDependencies: whoever comes back to a picture wants to know, too
  useEffect(() => lookAgain(), [key, lookAgain])
  return {
    ...state,
    start: (edit: Edit) => pictureEdits.start(key, edit),
    retry: () => pictureEdits.retry(key),
    noteSeen: () => pictureEdits.noteSeen(key),
    forgetProblem: () => pictureEdits.forgetProblem(key),
  }
}

interface EditNews {
  /** The media service is at work on it. */
  onStarted: () => void
  /** A chat has it now. */
  onSentToChat: () => void
}

/** Gives what has to be done for an order. */
export function useEditMaker(): (order: EditOrder, news: EditNews) => Edit {
  const client = useMediaClient()
  const { command, computer } = useConnection()
  const [models] = useState(() => new SharedAnswers<readonly MediaModel[]>(1))
  return (order, { onStarted, onSentToChat }) => {
    const { picture } = order
    const { conversationId, threadId } = picture.meta
    const chat = chatEditHandler(conversationId ?? threadId)
    const { file } = picture
    const wish = JSON.stringify([idOfPicture(file), order.action, order.strokes])
    const asksService = client && computer && (belongsToService(picture) || !chat)
    if (asksService) {
      const known = () => models.get('', async () => (await getMediaCatalog(client)).models)
      return serviceEdit({
        wish,
        client,
        keys: new EditKeys(computerMemory.of(computer.id), client.phone),
        prepare: () => prepareEdit(order, { client, command, models: known }),
        onStarted,
      })
    }
    const run = async () => {
      if (!chat || !client) throw new EditFailed(t('Connect to your computer to edit images.'))
      await chat(await prepareEdit(order, { client, command }))
      onSentToChat()
      return null
    }
    return { wish, run, isBegun: () => false }
  }
}
