// Stands around a part of the app: an error while that part is drawn costs it alone, not the whole window.
import { Component, type ReactNode } from 'react'

export interface ErrorBoundaryProps {
  children?: ReactNode
  /** What stands in the place of a part that failed. Default nothing. */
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

  /** Whatever is given anew is tried anew: the next word of a reply, the record as the computer mended it. */
  static getDerivedStateFromProps({ children }: ErrorBoundaryProps, { lastChildren }: ErrorBoundaryState) {
    return children === lastChildren ? null : { lastChildren: children, failed: false }
  }

  retry = () => this.setState({ failed: false })

  override render(): ReactNode {
    return this.state.failed ? this.props.fallback?.(this.retry) : this.props.children
  }
}
