/**
 * Helps to inspect any value in the debug window. The value is serialized again on every render;
 * `undefined` leaves the block empty, and a circular reference throws.
 */
interface JsonRowProps {
  label: string
  hint?: string
  value: unknown
}

/** Shows a record as formatted JSON. */
export function JsonRow({ label, hint, value }: JsonRowProps) {
  return (
    <div className="setting-row setting-row--col">
      <div className="setting-row__info">
        <span className="setting-row__label">{label}</span>
        {hint && <span className="setting-row__hint">{hint}</span>}
      </div>
      <pre className="dev-json selectable">{JSON.stringify(value, null, 2)}</pre>
    </div>
  )
}
