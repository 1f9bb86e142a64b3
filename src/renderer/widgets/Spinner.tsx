import { LoaderCircle } from 'lucide-react'
import './Spinner.css'

/** Turns while something runs. The text beside it says what. */
export function Spinner({ size = 16 }: { size?: number }) {
  return <LoaderCircle className="spinner" size={size} aria-hidden />
}
