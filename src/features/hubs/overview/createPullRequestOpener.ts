// A pull request opens on the host of its code.
import { isWebLink } from '@/features/markdown/links/linkTarget'
import { openLink } from '@/features/markdown/links/openLink'

/** Undefined for an address that isn't one of the web: from outside comes what might start anything else. */
export function createPullRequestOpener({ url }: { url: string }): (() => void) | undefined {
  return isWebLink(url) ? () => void openLink(url) : undefined
}
