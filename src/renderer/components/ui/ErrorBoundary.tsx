import { Component, type ReactNode } from 'react'

interface ErrorBoundaryProps {
  /** What stands in its place. */
  fallback: ReactNode
  children: ReactNode
}

/** Keeps a part of the page that can't be drawn from taking the rest with it. React logs the reason. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, { hasFailed: boolean }> {
  override state = { hasFailed: false }

  static getDerivedStateFromError() {
    return { hasFailed: true }
  }

  override render() {
    return this.state.hasFailed ? this.props.fallback : this.props.children
  }
}
