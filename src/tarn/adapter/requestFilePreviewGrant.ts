import { id, optional, record } from '../shapes/shapes'
import type { ComputerClient } from './computerClient'

const previewGrant = record({ grant: optional(id) })

/** Requests permission to read one file outside of the computer's projects. Each file needs its own grant. */
export async function requestFilePreviewGrant(
  computer: ComputerClient,
  path: string,
): Promise<string | undefined> {
  return (await computer.query('projects.createLocalFilePreviewGrant', { path }, previewGrant)).grant
}
