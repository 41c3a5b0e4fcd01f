// Stands around a part of the app: an error while that part is drawn costs it alone, not the whole window.
import { Component, type ReactNode } from 'react'

export interface BoundaryProps {
  children?: ReactNode
  /** What stands in the place of a part that failed. Default nothing. */
  instead?: (retry: () => void) => ReactNode
}

interface BoundaryState {
  drawn?: ReactNode
  failed: boolean
}

export class Boundary extends Component<BoundaryProps, BoundaryState> {
  override state: BoundaryState = { failed: false }

  static getDerivedStateFromError(): Partial<BoundaryState> {
    return { failed: true }
  }

  /** Whatever is given anew is tried anew: the next word of a reply, the record as the computer mended it. */
  static getDerivedStateFromProps({ children }: BoundaryProps, { drawn }: BoundaryState) {
    return children === drawn ? null : { drawn: children, failed: false }
  }

  retry = () => this.setState({ failed: false })

  override render(): ReactNode {
    return this.state.failed ? this.props.instead?.(this.retry) : this.props.children
  }
}
