/** The brand's rules require these colours. */
export function GoogleMarkIcon() {
  return (
    <svg width="16" height="16" viewBox="0 0 16 16" fill="none" strokeWidth="3" aria-hidden="true">
      <path d={arc(-42, -152)} stroke="#ea4335" />
      <path d={arc(-152, -208)} stroke="#fbbc05" />
      <path d={arc(-208, -308)} stroke="#34a853" />
      <path d={`${arc(-308, -360)}H8`} stroke="#4285f4" />
    </svg>
  );
}

/** Part of the ring, counter-clockwise between two angles in degrees. */
function arc(from: number, to: number): string {
  const point = (degrees: number) => {
    const angle = (degrees * Math.PI) / 180;
    return `${(8 + 6.25 * Math.cos(angle)).toFixed(2)} ${(8 + 6.25 * Math.sin(angle)).toFixed(2)}`;
  };
  return `M${point(from)}A6.25 6.25 0 0 0 ${point(to)}`;
}
