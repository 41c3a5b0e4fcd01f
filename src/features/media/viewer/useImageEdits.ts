// Edits the current image, with the computer's media service or with the agent of an open chat.
import { useEffect, useState, useSyncExternalStore } from 'react'
import { computerStores } from '@/features/connection/connectionDependencies'
import { useConnection } from '@/features/connection/useConnection'
import { useRetryOnReconnect } from '@/features/connection/useRetryOnReconnect'
import { t } from '@/i18n'
import { createImageEditTask } from '@/tarn/media/edits/createImageEditTask'
import { IdempotencyKeyStore } from '@/tarn/media/edits/idempotencyKeyStore'
import { ImageEditFailedError, type ImageEditTask } from '@/tarn/media/edits/imageEditRunner'
import type { MediaModel } from '@/tarn/media/mediaGenerationShapes'
import { getMediaCatalog } from '@/tarn/media/mediaHistory'
import { ResponseCache } from '@/tarn/media/responseCache'
import { useStableCallback } from '@/ui/useStableCallback'
import { getChatEditHandler } from '../chatImageEditHandlers'
import { imageEditRunner } from '../sharedImageEditRunner'
import { useMediaClient } from '../useMediaClient'
import { uniquePictureId } from './pictureVersions'
import { canMediaServiceEdit, prepareEdit, type RequestedImageEdit } from './prepareEdit'

/**
 * Returns the state of an image's edits, and functions to start and retry an edit. `originalPictureId` is the id of the
 * original image, which all its versions share.
 */
export function useImageEdits(originalPictureId: string) {
  const key = `${useConnection().deviceKey}\n${originalPictureId}`
  const read = () => imageEditRunner.editStateOf(key)
  const state = useSyncExternalStore(imageEditRunner.subscribe, read, read)
  const checkOutcome = useStableCallback(() => imageEditRunner.resumeEditWithUnknownOutcome(key))
  useRetryOnReconnect(true, checkOutcome)
  // biome-ignore lint/correctness/useExhaustiveDependencies: also checks the outcome when the user returns to an image
  useEffect(() => checkOutcome(), [key, checkOutcome])
  return {
    ...state,
    start: (edit: ImageEditTask) => imageEditRunner.startEdit(key, edit),
    retry: () => imageEditRunner.retryEdit(key),
    markResultSeen: () => imageEditRunner.markEditResultSeen(key),
    clearProblem: () => imageEditRunner.clearEditError(key),
  }
}

interface EditCallbacks {
  /** Called when the media service has accepted the edit. */
  onStarted: () => void
  /** Called when the edit has been sent to a chat. */
  onSentToChat: () => void
  /** Whether the user still sees the edited image in the viewer. */
  isEditShown: () => boolean
}

/** Returns a function that creates the task for an edit that the user has requested. */
export function useCreateImageEdit(): (
  requestedEdit: RequestedImageEdit,
  callbacks: EditCallbacks,
) => ImageEditTask {
  const client = useMediaClient()
  const { command, computer } = useConnection()
  const [models] = useState(() => new ResponseCache<readonly MediaModel[]>(1))
  return (requestedEdit, { onStarted, onSentToChat, isEditShown }) => {
    const { picture } = requestedEdit
    const { conversationId, threadId } = picture.meta
    const chatHandler = getChatEditHandler(conversationId ?? threadId)
    const versionId = uniquePictureId(picture.file)
    const serializedEdit = JSON.stringify([versionId, requestedEdit.action, requestedEdit.strokes])
    const usesService = client && computer && (canMediaServiceEdit(picture) || !chatHandler)
    if (usesService) {
      const loadModels = () => models.getOrLoad('', async () => (await getMediaCatalog(client)).models)
      return createImageEditTask({
        versionId,
        serializedEdit,
        client,
        keys: new IdempotencyKeyStore(computerStores.of(computer.id), client.phone),
        prepare: () => prepareEdit(requestedEdit, { client, command, loadModels }),
        onStarted,
      })
    }
    const run = async () => {
      if (!chatHandler || !client)
        throw new ImageEditFailedError(t('Connect to your computer to edit images.'))
      await chatHandler(await prepareEdit(requestedEdit, { client, command }), isEditShown)
      onSentToChat()
      return null
    }
    return { versionId, serializedEdit, run, hasStarted: () => false }
  }
}
