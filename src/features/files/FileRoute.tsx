// The address of a file: named by its path in a project, or handed over whole.
import { useLocalSearchParams } from 'expo-router'
import { chatPlace } from '@/features/sessions/chatPlace'
import { useInWorkspace } from '@/features/sessions/useWorkspace'
import { fileNameOf } from '@/tarn/files/kinds'
import type { MediaFile } from '@/tarn/files/mediaRef'
import type { FileRouteParams } from '@/tarn/files/openTarget'
import { FileScreen } from './FileScreen'

export function FileRoute() {
  const params = useLocalSearchParams<Partial<Record<keyof FileRouteParams | 'media', string>>>()
  const projects = useInWorkspace(({ routeProjects }) => routeProjects)
  // An address may name the project by its folder.
  const projectId = chatPlace(projects, params.projectId ?? '')?.id ?? params.projectId
  const line = Number(params.line)
  return (
    <FileScreen
      file={fileOf({ ...params, projectId })}
      line={line > 0 && Number.isFinite(line) ? line : undefined}
    />
  )
}

function fileOf({ media, path = '', projectId, worktreePath, threadId }: Record<string, string | undefined>) {
  if (media) {
    try {
      return JSON.parse(media) as MediaFile
    } catch {
      // An address that was cut short names no file.
    }
  }
  const ref = {
    path,
    ...(projectId && { projectId }),
    ...(worktreePath && { worktreePath }),
    ...(threadId && { threadId }),
  }
  return { id: path, name: fileNameOf(path), ref }
}
