// Catches rendering errors in a part of the app. Only that part is then replaced, and not the whole window.
import { Component, type ReactNode } from 'react'

export interface ErrorBoundaryProps {
  children?: ReactNode
  /** Rendered in place of a part that failed. Default: nothing. */
  fallback?: (retry: () => void) => ReactNode
}

interface ErrorBoundaryState {
  lastChildren?: ReactNode
  failed: boolean
}

export class ErrorBoundary extends Component<ErrorBoundaryProps, ErrorBoundaryState> {
  override state: ErrorBoundaryState = { failed: false }

  static getDerivedStateFromError(): Partial<ErrorBoundaryState> {
    return { failed: true }
  }

  /**
   * Tries to render again when the children change, for example after the next word of a reply, or when the computer
   * has corrected a record.
   */
  static getDerivedStateFromProps({ children }: ErrorBoundaryProps, { lastChildren }: ErrorBoundaryState) {
    return children === lastChildren ? null : { lastChildren: children, failed: false }
  }

  retry = () => this.setState({ failed: false })

  override render(): ReactNode {
    return this.state.failed ? this.props.fallback?.(this.retry) : this.props.children
  }
}
