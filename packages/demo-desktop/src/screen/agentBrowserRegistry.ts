// The browsers of all chats whose agents have one.
import { AgentBrowser } from './agentBrowser.ts'

export class AgentBrowserRegistry {
  private readonly browsers = new Map<string, AgentBrowser>()

  find(threadId: string): AgentBrowser | undefined {
    return this.browsers.get(threadId)
  }

  /** The chat's own; it stays open when the agent is done, so that its pages can be looked at. */
  getOrCreate(threadId: string): AgentBrowser {
    let browser = this.browsers.get(threadId)
    if (!browser) {
      browser = new AgentBrowser()
      this.browsers.set(threadId, browser)
    }
    return browser
  }
}
