export interface IconProps {
  size?: number;
  className?: string;
}
