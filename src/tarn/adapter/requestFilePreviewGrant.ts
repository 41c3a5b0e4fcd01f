import { id, optional, record } from '../shapes/shapes'
import type { Computer } from './computer'

const previewGrant = record({ grant: optional(id) })

/** The computer hands out files outside of its projects one by one. */
export async function requestFilePreviewGrant(computer: Computer, path: string): Promise<string | undefined> {
  return (await computer.query('projects.createLocalFilePreviewGrant', { path }, previewGrant)).grant
}
