// The browsers of all chats whose agents use one.
import { AgentBrowser } from './agentBrowser.ts'

export class AgentBrowserRegistry {
  private readonly browsers = new Map<string, AgentBrowser>()

  find(threadId: string): AgentBrowser | undefined {
    return this.browsers.get(threadId)
  }

  /**
   * Returns the chat's browser, or creates it. The browser stays open when the agent has finished, so that the user can
   * look at its pages.
   */
  getOrCreate(threadId: string): AgentBrowser {
    let browser = this.browsers.get(threadId)
    if (!browser) {
      browser = new AgentBrowser()
      this.browsers.set(threadId, browser)
    }
    return browser
  }
}
