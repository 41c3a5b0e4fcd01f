// Checks whether a folder still exists on the computer.
import { deliveryStatus } from '../link/requestErrors'
import { done } from '../link/validatedRequests'
import type { ComputerClient } from './computerClient'

/** Also true if the computer doesn't respond. */
export const folderExists = (computer: ComputerClient, cwd: string): Promise<boolean> =>
  computer.query('projects.listDirectories', { cwd, depth: 1, includeFiles: true }, done).then(
    () => true,
    failure => deliveryStatus(failure) !== 'refused',
  )
