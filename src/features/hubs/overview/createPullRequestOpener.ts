// Opens a pull request on the website that hosts its code.
import { isWebLink } from '@/features/markdown/links/markdownLinkTarget'
import { openLink } from '@/features/markdown/links/openLink'

/** Returns undefined if the URL isn't a web address. Other URLs could start calls or other apps. */
export function createPullRequestOpener({ url }: { url: string }): (() => void) | undefined {
  return isWebLink(url) ? () => void openLink(url) : undefined
}
