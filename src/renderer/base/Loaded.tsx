import { type ComponentType, lazy } from 'react'

export type LoadComponent<Props> = () => Promise<{ default: ComponentType<Props> }>

const components = new Map<unknown, ComponentType<never>>()

/**
 * Shows a component whose code is loaded when it is first needed. A failure isn't kept for good, as `lazy` alone would:
 * it is tried again when this is next drawn, as after "Try again".
 */
export function Loaded<Props extends object>({ load, ...props }: Props & { load: LoadComponent<Props> }) {
  const Component = (components.get(load) ?? prepare(load)) as ComponentType<object>
  return <Component {...props} />
}

function prepare<Props>(load: LoadComponent<Props>): ComponentType<never> {
  const component = lazy(() =>
    load().catch(error => {
      components.delete(load)
      throw error
    }),
  ) as ComponentType<never>
  components.set(load, component)
  return component
}
