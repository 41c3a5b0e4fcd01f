// The address of a file: named by its path in a project, or handed over whole.
import { Stack } from 'expo-router'
import { chatPlace } from '@/features/sessions/chatPlace'
import { useInWorkspace } from '@/features/sessions/useWorkspace'
import { useT } from '@/i18n'
import { fileNameOf } from '@/tarn/files/kinds'
import type { FileRouteParams } from '@/tarn/files/openTarget'
import { mediaFile } from '@/tarn/files/shapes'
import { readJson } from '@/tarn/shapes/shapes'
import { LeaveButton } from '@/ui/navigation/LeaveButton'
import { leaveScreen } from '@/ui/navigation/leaveScreen'
import { useAddressParams } from '@/ui/navigation/useAddressParams'
import { FileScreen } from './FileScreen'
import { FileNotice } from './previews/FileNotice'

export function FileRoute() {
  const params = useAddressParams<Partial<Record<keyof FileRouteParams | 'media', string>>>()
  const projects = useInWorkspace(({ routeProjects }) => routeProjects)
  // An address may name the project by its folder.
  const projectId = chatPlace(projects, params.projectId ?? '')?.id ?? params.projectId
  const line = Number(params.line)
  const file = fileOf({ ...params, projectId })
  if (!file.name) return <NoFile />
  return <FileScreen file={file} line={line > 0 && Number.isFinite(line) ? line : undefined} />
}

function NoFile() {
  return (
    <>
      <Stack.Screen options={{ title: '', headerLeft: () => <LeaveButton onPress={leaveScreen} /> }} />
      <FileNotice message={useT()("This link doesn't point to a file.")} />
    </>
  )
}

function fileOf(params: Record<string, string | undefined>) {
  const { media, path = '', named, projectId, worktreePath, threadId } = params
  // An address that was cut short, or made up, names no file.
  const file = readJson(mediaFile, media ?? null, '/file?media')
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
