import { id, optional, record } from '../shapes/shapes'
import type { Computer } from './computer'

const previewGrant = record({ grant: optional(id) })

/** Requests permission to read one file outside of the computer's projects. Each file needs its own grant. */
export async function requestFilePreviewGrant(computer: Computer, path: string): Promise<string | undefined> {
  return (await computer.query('projects.createLocalFilePreviewGrant', { path }, previewGrant)).grant
}
