// The route "/file". Its parameters contain either the path of a file or a complete `MediaFile`.
import { Stack } from 'expo-router'
import { chatPlace } from '@/features/sessions/chatProject'
import { useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import { useT } from '@/i18n'
import { fileNameOf } from '@/tarn/files/fileKind'
import { mediaFileShape } from '@/tarn/files/fileShapes'
import type { FileRouteParams } from '@/tarn/files/fileToOpen'
import { readJson } from '@/tarn/shapes/shapes'
import { BackOrCloseButton } from '@/ui/navigation/BackOrCloseButton'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { useRouteParams } from '@/ui/navigation/useRouteParams'
import { FileScreen } from './FileScreen'
import { FilePreviewNotice } from './previews/FilePreviewNotice'

export function FileRoute() {
  const params = useRouteParams<Partial<Record<keyof FileRouteParams | 'media', string>>>()
  const projects = useWorkspaceSelector(({ routeProjects }) => routeProjects)
  // The URL may contain the project's folder instead of its id.
  const projectId = chatPlace(projects, params.projectId ?? '')?.id ?? params.projectId
  const line = Number(params.line)
  const file = fileFromParams({ ...params, projectId })
  if (!file.name) return <MissingFileNotice />
  return <FileScreen file={file} line={line > 0 && Number.isFinite(line) ? line : undefined} />
}

function MissingFileNotice() {
  return (
    <>
      <Stack.Screen options={{ title: '', headerLeft: () => <BackOrCloseButton onPress={leaveScreen} /> }} />
      <FilePreviewNotice message={useT()("This link doesn't point to a file.")} />
    </>
  )
}

function fileFromParams(params: Record<string, string | undefined>) {
  const { media, path = '', named, projectId, worktreePath, threadId } = params
  // Null if `media` is missing or isn't valid, for example because the URL was cut off.
  const file = readJson(mediaFileShape, media ?? null, '/file?media')
  if (file) return file
  const ref = {
    path,
    ...(named && { named }),
    ...(projectId && { projectId }),
    ...(worktreePath && { worktreePath }),
    ...(threadId && { threadId }),
  }
  return { id: path, name: fileNameOf(path), ref }
}
