; Limits and series.
(in-package :maxima)

(define |Limit| (f place &rest options)
  (unless (and (is-call place 'rule 'mequal 'mlist) (cddr place)) (refuse "arguments" '|Limit|))
  (let* ((x (letter (cadr place))) (at (caddr place)) (side (side-of options)))
    (with-options options (for-most-limits (if (member at '($inf $minf)) (limit-of-turns f x at) (limit-at f x at side)) f x at side))))
; Where the letters have a special value, it may stay as far away as it is.
(defun for-most-limits (value f x at side)
  (labels ((distance (h target &aux (p (place-beside at (if (eq side '$minus) -1 1) h)) (there (and p (with-value (x p) (sure-number-at f)))))
             (and there (if (numberp target) (abs (- there target)) (/ 1 (max 1d-300 (abs there))))))
           (is-other (&aux (target (if (member value '($inf $minf)) value (number-at value))) (far (and target (distance 1d-4 target))) (near (and far (distance 1d-5 target))))
             (and near (> near 1d-6) (> near (* 0.98d0 far)))))
    (for-letters-of-parts value (if (member at '($inf $minf)) f (maxima-substitute (plus x at) x f)) x #'is-other)))
; The sign of (-2)^n takes turns, and that of (-1)^(n (n + 1)/2) does so every second time: the limit is the same with each of the signs.
(defun limit-of-turns (f x at)
  (let ((limits (mapcar (lambda (turn) (limit-at turn x at nil))
                        (remove-duplicates (loop for i from 8 to 15 collect (with-sign-of-turn f x i)) :test 'alike1))))
    (if (every (lambda (other) (is-one-value other (car limits))) (cdr limits)) (car limits) (refuse "nolimit"))))
; Powers of what can be negative are real for whole exponents alone.
(defun with-sign-of-turn (f x i)
  (by-rule (lambda (f)
             (when (and (is-call f 'mexpt) (freeof x (cadr f)) (involves f x))
               (let ((sign (lasting-sign (cadr f))) (count (maxima-substitute i x (caddr f))))
                 (unless (eql sign 1) (be-whole x))
                 (if (and (eql sign -1) (integerp count)) (times (expt -1 (mod count 2)) (raised (difference (cadr f)) (caddr f))) f))))
           f))
(know-name '|Direction|)
(defun side-of (options)
  (let* ((option (find (variable-of '|Direction|) options :key (lambda (o) (and (consp o) (cadr o)))))
         (direction (and option (from-maxima (caddr option)))))
    (cond ((member direction '("FromAbove" -1) :test 'equal) '$plus)
          ((member direction '("FromBelow" 1) :test 'equal) '$minus))))

; x stands in its logarithm alone, as in arctan(ln(x) - m).
(defun limit-of-logarithm (f x at)
  (let* ((power (letter-for '(power))) (rest (put-letter (call-of '%log x) power f)))
    (when (freeof x rest) (limit-at rest power (if (eql at 0) '$minf at) nil))))
(defun limit-at (f x at side)
  (cond ((freeof x f) f)
        ((and (member at '(0 $inf)) (not (eq side '$minus)) (limit-of-logarithm f x at)))
        ((is-call f 'mequal) (with-parts (lambda (part) (limit-at part x at side)) f)) ; y(t) = (cos(v t) - cos(t))/(1 - v^2)
        ((member at '($inf $minf)) (one-limit f x at nil))
        (side (one-limit f x at side))
        (t (let* ((above (is-defined-beside f x at 1)) (below (is-defined-beside f x at -1)))
             (if (eq above below)
                 (let ((right (one-limit f x at '$plus)) (left (one-limit f x at '$minus)))
                   (if (is-one-value left right) right (refuse "nolimit-sides" (from-maxima (make-list-of (list left right))))))
                 (limit-from-one-side f x at above))))))
; For positive letters. ln(a x)/x lies on the other side of 0 where a < 0, and is endless in the other direction.
(defun limit-from-one-side (f x at is-above)
  (destructuring-bind (side other-side beyond) (if is-above '($plus $minus -1) '($minus $plus 1))
    (let ((value (one-limit f x at side)))
      (ask-for-signs (make-list-of (list f at)) x
        (lambda () (or (not (is-defined-beside f x at beyond)) (is-limit value f x at other-side t))))
      value)))
(defun is-one-value (a b &aux (distance (difference a b))) (if (is-rational distance) (eql distance 0) (are-same a b))) ; 10^-12 counts beside 5

(defun place-beside (at side h) (case at ($inf (/ 1 h)) ($minf (/ -1 h)) (t (let ((p (number-at at))) (and p (+ p (* side h)))))))
; Where it has no number, as where that is too large for one, the next place tells. With x > 0 nothing lies below 0.
(defun is-defined-beside (f x at side)
  (let ((is-there nil))
    (at-points (remove x (variables-in f)) 3
      (lambda ()
        (let ((p (loop for h in '(1d-3 1d-2 1d-1) for p = (place-beside at side h) until (and p (with-value (x p) (number-at f))) finally (return p))))
          (when (and p (with-value (x p) (and (every 'holds *assumptions*) (or (real-at f) (and (null (number-at f)) (stays-real f)))))) (setq is-there t))))
      t)
    is-there))

; The first call of one of these functions that x stands in.
(defun part-with (f x &rest functions) (car (apply 'calls-with f x functions)))
(defun one-limit (f x at side)
  (cond ((member at '($inf $minf)) (setq f (branch-far-out f x at)))
        ((and (real-at at) (has-known-turns f x)) (setq f (branch-beside f x at (if (eq side '$minus) -1 1)))))
  (let ((step (part-with f x '$floor '$ceiling '%round))) (if step (limit-beside-step step f x at side) (smooth-limit f x at side))))
; floor(x) is x and some letter that is never large: floor(x)/x has the limit that it has for any letter.
(defun limit-beside-step (step f x at side)
  (let ((letter (letter-for step)) (value nil))
    (catch 'asked (catch 'refused (setq value (one-limit (resimplify (put-letter step (plus (cadr step) letter) f)) x at side))))
    (if (and value (not (involves value letter))) value (refuse "unsure"))))
; Of e^(-m) m^k/k! maxima would look for ever, where letters beside k stand before the limit.
(defun smooth-limit (f x at side &aux (factor (constant-factor f x)) (value nil))
  (when (has-variables factor) (catch 'asked (catch 'refused (setq value (limit-of-whole (divided f factor) x at side)))))
  (if (or (null value) (is-no-limit value) (member value '($inf $minf))) (limit-of-whole f x at side) (simplest (times factor value))))
(defun limit-of-whole (f x at side)
  ; What is found for positive letters, with sqrt(a^2) as it is, often holds for all; only otherwise somebody is asked.
  ; Maxima doesn't see n^n e^-n in (n/e)^n.
  (flet ((generic (&aux (*is-generic* t))
           (or (found-limit f x at side)
               (let ((other (attempted '$radcan f))) (and other (not (alike1 other f)) (found-limit other x at side))))))
    (let ((value (if *is-generic* (generic) (let (($radexpand nil)) (generic)))))
      (unless (or *is-generic* (and value (is-limit value f x at side nil))) (setq value (found-limit f x at side)))
      (cond ((null value) (refuse "unsure")) ((atom value) value) (t (simplest (with-signs-before value)))))))
; Where there is none for letters without a special value, others may have one: (1 - d)^t.
(defun found-limit (f x at side)
  (let* ((value (or (value-there f x at side)
                    (plain (unwind-protect (in-time (cond ((member at '($inf $minf)) (attempted '$limit f x at))
                                                          ((eq side '$minus) (attempted '$tlimit (maxima-substitute (difference at x) x f) x 0 '$plus)) ; knows ln(x) from there alone
                                                          (t (apply 'attempted '$tlimit f x at (and side (list side)))))) ; by series, where there are any
                             (clearsign)))))
         (has-none (is-no-limit value)))
    (cond (has-none (setq value (limit-by-slopes f x at)))
          ((has-noun value '%limit) (setq value nil)))
    (cond ((and value (not (is-no-limit value)) (is-limit value f x at side *is-generic*)) value)
          ((let ((other (and (member value '($inf $minf)) (has-lost-zero f x at) (limit-by-slopes f x at)))) (and other (is-limit other f x at side *is-generic*) other)))
          ((and (or has-none (member value '($inf $minf))) (limit-between f x at side)))
          (*is-generic* nil)
          ((or has-none (is-no-limit value)) (refuse (if (or (has-limit-for-some f x at side) (comes-to-rest f x at side)) "unsure" "nolimit")))
          (t (when value (ask-for-signs (make-list-of (list f at)) x (lambda () (is-limit value f x at side t))))
             ; Only without series does maxima ask for the sign of 5 - a in x^(5 - a).
             (let ((other (and side (in-part-of-time (attempted '$limit f x at side)))))
               (if (and other (not (is-no-limit other)) (is-limit other f x at side nil)) other (refuse "unsure")))))))
; Maxima takes x (1 + sin(x)) for endless, which comes back to 0 again and again. What is endless is larger everywhere far out than before.
(defun moves-on (f x at side)
  (let ((far (values-beside f x at side 1d-2)) (near (values-beside f x at side 1d-4)))
    (and far near (or (> (reduce 'min near) (reduce 'max far)) (< (reduce 'max near) (reduce 'min far))))))
(defun values-beside (f x at side distance)
  (loop for i from 1 to 24 for p = (place-beside at (if (eq side '$minus) -1 1) (* distance (+ 1 (* 0.137d0 i))))
        for value = (and p (value-where f x p)) when value collect value))
; It also takes (1 - cos(x))/sin(x) for 0, which never stays there, and says that sin(sqrt(x + 1)) - sin(sqrt(x)) has no limit.
(defun share-of-swing (f x at side)
  (let ((far (values-beside f x at side 1d-2)) (near (values-beside f x at side 1d-7)))
    (flet ((swing (values) (let ((width (- (reduce 'max values) (reduce 'min values)))) (if (< width (* 1d-9 (abs (car values)))) 0 width))))
      (when (and far near) (/ (swing near) (max (swing far) 1d-300))))))
(defun comes-to-rest (f x at side &aux (rests nil))
  (at-points (remove x (variables-in f)) 1 (lambda () (setq rests (< (or (share-of-swing f x at side) 1) 0.15d0))))
  rests)
; An angle in it is past the first turn there: of x sin(1/x) far out none is.
(defun goes-round (f x p)
  (and (has-angle f x)
       (or (and (is-call f '%sin '%cos '%tan '%cot '%sec '%csc) (> (abs (or (value-where (cadr f) x p) 0)) 10)) (some (lambda (part) (goes-round part x p)) (cdr f)))))
; Between few points 1/(x sin(x)) fades, which is endless again and again: where it is largest it grows without an end.
(defun has-pole-near (f x at sign far)
  (flet ((size (u) (let ((p (place-beside at sign (/ u)))) (abs (or (and p (value-where f x p)) 0)))))
    (let* ((sizes (loop for i to 100 collect (size (+ far (* 0.1d0 i))))) (largest (reduce 'max sizes)))
      (loop for i from 1 for (before here after) on sizes while after
            thereis (and (> here before) (>= here after)
                         (let ((low (+ far (* 0.1d0 (- i 1)))) (high (+ far (* 0.1d0 (+ i 1)))))
                           (loop repeat 60 for third = (/ (- high low) 3)
                                 do (if (< (size (+ low third)) (size (- high third))) (incf low third) (decf high third)))
                           (> (size low) (* 1d4 largest))))))))
; Maxima says that x^(2 + sin(x)) has none, which lies between x and x^3, and goes where both go.
(defun limit-between (f x at side)
  (let* ((place (case at ($inf x) ($minf (times -1 x)) (t (plus at (divided (if (eq side '$minus) -1 1) x)))))
         (f (maxima-substitute place x f)) (swing (part-with f x '%sin '%cos)) (letter (letter-for (list f))) (steady (and swing (put-letter swing letter f)))
         (*assumptions* (list* (call-of 'mgreaterp x 10) (call-of 'mgreaterp letter -1) (call-of 'mlessp letter 1) *assumptions*)))
    (flet ((with-letter (value) (maxima-substitute value letter steady)))
      (let ((rise (and steady (lasting-sign ($diff steady letter)))))
        (when (and rise (eql rise (unless-refused (lasting-sign (difference (with-letter 1) (with-letter -1)))))) ; 1/(x sin(x)) falls, but for its poles
          (flet ((end (value) (unless-refused (one-limit (with-letter value) x '$inf nil))))
            (let ((low (end -1))) (and low (is-one-value low (end 1)) low))))))))
; Nor has sqrt(a x^2) - 2 x one for it, without a question for a.
(defun has-limit-for-some (f x at side)
  (let ((letters (other-letters x f at)) (found nil))
    (flet ((put (e) (let ((*is-generic* t)) (dolist (v letters e) (setq e (maxima-substitute (divided (round (* 10 (get v 'point))) 10) v e))))))
      (when letters
        (at-points letters 4 (lambda () (let ((*is-generic* t)) (unless found (setq found (in-part-of-time (attempt (found-limit (put f) x (put at) side)))))))))
      found)))
(defun is-no-limit (value) (member value '($und $ind $infinity)))
; Most functions have their limit as their value, whatever the letters in it are.
(defun value-there (f x at side)
  (let ((value (and (not (member at '($inf $minf))) (attempt (plain (maxima-substitute at x f))))))
    (and value (is-limit value f x at side nil) value)))
; That of 0/0, which maxima takes for endless in (arctan(x + h) - arctan(x))/h.
(defun limit-by-slopes (f x at)
  (let* ((whole (attempted '$xthru f)) (above ($num whole)) (below ($denom whole)))
    (unless (or (null whole) (freeof x below) (member at '($inf $minf)))
      (loop repeat 3
            do (setq above (slope-of above x) below (slope-of below x))
            while (and above below (not (eql below 0)))
            thereis (attempt (plain (maxima-substitute at x (divided above below))))))))
; Digits that sqrt(2.5) has lost make (sqrt(2.5 + h) - sqrt(2.5))/h endless.
(defun has-lost-zero (f x at &aux (above (and *has-decimals* (not (member at '($inf $minf))) ($num (attempted '$xthru f)))) (is-lost nil))
  (when above
    (at-points (other-letters x above at) 1
      (lambda () (let ((value (value-where above x (number-at at)))) (setq is-lost (and value (<= (abs value) (* 2d-15 (with-value (x (number-at at)) (magnitude-of above)))))))))
    is-lost))
; Beside 10^-12 abs(x)/x a number such as 10^-6 is large.
(defun number-before (f) (if (and (is-call f 'mtimes) (is-rational (cadr f))) (cadr f) 1))
(defun is-limit (value f x at side only-positive)
  (unless (has-lost-divisor value) (is-approached value f x at side only-positive)))
; Lost digits make a number of 1/(sqrt(a b)/b - a/sqrt(a b)).
(defun has-lost-divisor (value)
  (at-points (variables-in value) 1 (lambda () (when (divides-by-nothing value) (return-from has-lost-divisor t))) t)
  nil)
; The nearer, the closer: as near as there are numbers, of which e^t has none beyond t = 709.
(defun is-approached (value f x at side only-positive &aux (letters (other-letters x f at)))
  (if-always tell
    (flet ((look () (tell (fits-there value f x at side))))
      ; x^(5 - a) grows where a is 6, (a + b)^x fades for few with a > b > 0, and (a b)^x for few with a > 2 and b > 0.
      (at-points letters (if only-positive 4 (enough-points))
        (lambda ()
          (look)
          (unless only-positive (some-turns-away letters #'look 10))
          (when (and *assumptions* (not only-positive)) (dolist (some (cons letters (mapcar 'list letters))) (some-turns-away some #'look 0.1d0))))
        only-positive))))
; More digits, and places farther out, may know better, but not where they have no numbers: e^(-k t) - t rises where k is -2.
(defun fits-there (value f x at side)
  (flet ((nearer (number-of distances) (fits-beside number-of distances value f x at side)))
    (or (nearer 'number-at '(1d-2 1d-3 1d-4 1d-5))
        (eq (nearer 'sure-number-at '(1d-2 1d-3 1d-4 1d-5)) t)
        ; ln(x)^5/sqrt(x) rises for long before it falls.
        (and (member at '($inf $minf)) (eq (in-part-of-time (nearer 'long-number-at '(1d-5 1d-6 1d-10 1d-20 1d-40 1d-80))) t)))))
; Where the letters have their values now; unknown where there are no numbers.
(defun fits-beside (number-of distances value f x at side &aux (sign (if (eq side '$minus) -1 1)) (turns (goes-round f x (place-beside at sign 1d-4))))
  (flet ((values-at (distances)
           (loop for h in distances
                 for p = (place-beside at sign h)
                 for v = (and p (with-value (x p) (funcall number-of f))) when v collect v))
         (is-free-of-poles () (not (and turns (has-pole-near f x at sign 50) (has-pole-near f x at sign 200))))) ; x + tan(x) comes back from each
    (let* ((target (if (member value '($inf $minf)) value (number-at value)))
           (values (values-at distances))
           (nearest (last (if (cdddr values) values (values-at '(1d-1 5d-2 2d-2 1d-2 5d-3 2d-3))) 2)))
      (cond ((or (null target) (null (if (numberp target) (cdr nearest) values))) 'unknown)
            ((member target '($inf $minf))
             (and (notany 'is-complex values) (grows-on (mapcar (lambda (v) (* (if (eq target '$inf) 1 -1) (realpart v))) values))
                  (or (null (part-with f x '%sin '%cos)) (moves-on f x at side)) (is-free-of-poles)))
            (t (destructuring-bind (far near) (mapcar (lambda (v) (abs (- v target))) nearest)
                 (and (or (<= far (* 1d-3 (max (abs (real-at (number-before f))) (abs target)))) (< near (* 0.8d0 far)))
                      (or (not turns) (< (or (share-of-swing f x at side) 0) 0.9d0)) (is-free-of-poles))))))))
(defun is-complex (number) (> (abs (imagpart number)) (* 1d-9 (abs number)))) ; as ln(4 - x^2) is far out
; Without an end, as ln(x) does: 5 - 1/x rises less and less.
(defun grows-on (values)
  (let ((steps (last (mapcar '- (cdr values) values) 2)))
    (and (> (car (last values)) 2) (apply '<= values) (or (null (cdr steps)) (> (cadr steps) (* 0.7d0 (car steps)))))))

; Series.

; O(x)^0 would be 1: up to 1/x, that of 1/sin(x) is 1/x + O(x).
(define |Series| (f range)
  (unless (and (is-list range) (= (length range) 4)) (refuse "arguments" '|Series|))
  (let* ((x (letter (cadr range))) (at (caddr range)) (order (max 0 (whole (cadddr range)))) (*is-generic* t)
         (f (if (member at '($inf $minf)) (branch-far-out f x at) f))
         (series (or (series-that-agrees f x at order nil)
                     (in-simplest-terms (let (($radexpand nil)) (or (series-that-agrees f x at order nil) (series-for-signs f x at order))))
                     (refuse "unsure"))))
    (plus series (raised (simplifya (list '($order) (distance-from at x)) nil) (number-of (power-of-rest series x at order))))))
(defun distance-from (at x) (if (member at '($inf $minf)) (raised x -1) (difference x at)))
; That of sqrt(x) exp(x) begins half a power later.
(defun power-of-rest (series x at order)
  (+ order (/ 1 (reduce 'lcm (mapcar (lambda (term) (denominator (power-of (distance-from at x) term))) (terms-in series))))))
(defun series-that-agrees (f x at order only-positive)
  (let ((series (taylor-of f x at order))) (and series (is-series series f x at order only-positive) series)))
; That of sqrt(a x) holds for positive letters.
(defun series-for-signs (f x at order &aux (series (series-that-agrees f x at order t)))
  (when series (let ((*is-generic* nil)) (ask-for-signs (make-list-of (list f at)) x (lambda () (is-series series f x at order t)))))
  series)
; Of ln(a^2 + x) maxima makes 2 ln(a) and more, which is ln(a^2) + ln(1 + x/a^2).
(defun taylor-of (f x at order &aux (letters nil) (starts nil))
  (flet ((with-start (e &aux (start (and (is-call e '%log) (not (member at '($inf $minf))) (involves e x) (unless-refused (plain (maxima-substitute at x (cadr e)))))))
           (when (and start (has-variables start))
             (push (letter-for e) letters)
             (push (call-of '%log start) starts)
             (plus (car letters) (call-of '%log ($expand (divided (cadr e) start)))))))
    (let ((series (plain (attempted '$taylor (by-rule #'with-start f) x at order))))
      (and series (resimplify (car (put-letters letters starts (list series))))))))
(defun in-simplest-terms (sum) (if (is-call sum 'mplus) (sum-of-all (mapcar 'simplest (cdr sum))) (and sum (simplest sum))))
(setf (get '$order 'head) '|O|)
; What a series leaves out has no value where x is a number.
(define |O| (distance) (if (has-variables distance) (simplifya (list '($order) distance) nil) 0))
; Of a sum with an O, which comes last.
(defun in-rising-powers (terms)
  (let* ((last (remove-if-not 'is-order terms)) (order (car last)) (distance (cadr (if (is-call order 'mexpt) (cadr order) order))))
    (append (stable-sort (reverse (remove-if 'is-order terms)) '< :key (lambda (term) (power-of distance term))) last)))
(defun is-order (term) (is-call (if (is-call term 'mexpt) (cadr term) term) '$order))
(defun power-of (base term)
  (cond ((alike1 term base) 1)
        ((is-call base 'mexpt) (- (power-of (cadr base) term))) ; far away, 1/x
        ((is-call term 'mtimes) (reduce '+ (mapcar (lambda (factor) (power-of base factor)) (cdr term))))
        ((and (is-call term 'mexpt) (alike1 (cadr term) base) (is-rational (caddr term))) (fraction-from (caddr term)))
        (t 0)))

(defun is-series (series f x at order only-positive &aux (rest (difference f series)) (power (power-of-rest series x at order)))
  (if-always tell
    (at-points (other-letters x f at) (if only-positive 3 8)
      (lambda ()
        (dolist (side (or (remove-if-not (lambda (side) (with-value (x (place-beside at side 1d-3)) (every 'holds *assumptions*))) '(1 -1)) '(1 -1))) ; with x > 0 nothing lies below 0
          (flet ((fades (distance number-of least)
                   (let ((errors (loop for h in (list distance (/ distance 2)) for p = (place-beside at side h)
                                       collect (and p (with-value (x p) (funcall number-of rest))))))
                     (if (member nil errors) 'unknown (< (abs (second errors)) (max least (* (abs (first errors)) 1.3d0 (expt 0.5d0 power))))))))
            (let ((far (fades 0.02d0 'number-at 1d-11))) ; where there are no numbers nearer, as of e^(1/x), this tells
              (tell (or (eq far t) (eq (fades 1d-3 'sure-number-at 0) t) (eq (fades 1d-20 'sure-number-at 0) t) far)))))) ; sin(10^9 x) has turned at 10^-3
      only-positive)))

(define |Normal| (series)
  (let ((terms (terms-in series)))
    (if (notany 'is-order terms) series
        (let ((plain (remove-if 'is-order (in-rising-powers terms)))) (if (cdr plain) (cons '(written) plain) (or (car plain) 0))))))
