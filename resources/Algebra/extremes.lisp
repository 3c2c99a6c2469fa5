; The smallest and the largest value: where the derivative is zero, at the ends of roots and where sizes turn, and far away.
(in-package :maxima)

(define |Minimize| (f range &rest options) (extreme-with options f range 1))
(define |Maximize| (f range &rest options) (extreme-with options f range -1))
(defun refuse-as-extreme (sign) (refuse "arguments" (if (plusp sign) '|Minimize| '|Maximize|)))
(defun extreme-with (options f range sign)
  (when (some (lambda (part) (or (is-condition part) (is-call part 'mequal 'mand))) (range-of range)) (refuse-as-extreme sign)) ; maximize(x y, x + y = 4, {x, y})
  (with-options options (extreme-where f range sign)))
; Conditions stand beside the function or behind the letter, as for an equation: maximize({x (10 - 2x)^2, 0 < x < 5}, x). Ends are
; those of a plot: maximize(x (10 - 2x)^2, x, 0, 5).
(defun extreme-where (f range sign)
  (destructuring-bind (x &optional low high &rest others) (range-of range)
    (when (and low (null high)) (refuse-as-extreme sign))
    (let* ((has-ends (and high (null others))) (ends (and has-ends (list (list '(mgeqp simp) x low) (list '(mleqp simp) x high))))
           (conditions (append ends (and (is-list f) (relations-of (make-list-of (cddr f)))))))
      (unless (every 'is-inequality conditions) (refuse "unsolved"))
      (let ((*assumptions* (append conditions *assumptions*))) (extreme-of (if (is-list f) (cadr f) f) (if has-ends x range) sign)))))
(defun solved-places (e x)
  (remove-if-not (lambda (s) (and (null (any-numbers-in (car s))) (sure-real-at (car s))))
                 (as-assumed (list x) (solutions-or-none e x "nosolution" "nosolution-real" "always") (list (list '(mequal simp) e 0)))))
; Between two of these places, or beyond them, it may be flat, as |x| + |x - 1| is from 0 to 1: one place of each such range.
(defun flat-places (places slope x)
  (let ((ends (remove-duplicates (sort (remove-if-not 'sure-real-at (append (mapcar 'cdr (ends-in *assumptions* x)) (remove-if 'constants-of (mapcar 'car places))))
                                       '< :key 'sure-real-at)
                                 :test 'is-near :key 'sure-real-at)))
    (loop for (a b) on (cons nil ends) for at = (cond ((and a b) (divided (plus a b) 2)) (a (plus a 1)) (b (plus b -1)) (t 0))
          when (and (is-zero-at slope x (sure-real-at at)) (with-value (x (sure-real-at at)) (every 'holds *assumptions*))) collect (list at))))
(defun edges-in (f x) (remove-duplicates (remove-if (lambda (e) (freeof x e)) (append (turns-in f) (radicands-in f))) :test 'alike1))
(defun radicands-in (e) (unless (atom e) (append (and (is-radical e) (list (cadr e))) (mapcan 'radicands-in (cdr e)))))
; Of |x| + |x - 1| those between the edges, as far as they change.
(defun slopes-of (f x)
  (let ((cases (and (has-known-turns f x) (in-cases f x))))
    (if cases (remove-if (lambda (slope) (freeof x slope))
                         (mapcar (lambda (piece) (derivative piece x 1)) (cons (caddr cases) (mapcar 'cadr (cdadr cases)))))
        (list (derivative f x 1)))))
; The ends that x is given are edges, too.
(defun extreme-of (f variable sign)
  (let* ((x (letter (car (letters-of-space variable))))
         (conditions (loop for fact in *assumptions* when (and (is-inequality fact) (involves fact x)) collect (difference-of fact)))
         (ends (mapcan (lambda (e) (real-zeros e x *far-places*)) conditions))
         (f-and-slope (list f (slope-of f x))) ; at -2, x^x is real, and its slope is not
         (places (mapcan (lambda (e) (solved-places e x)) (append (slopes-of f x) (edges-in f x) conditions)))
         (flat (flat-places places (cadr f-and-slope) x))
         (found (loop for (place) in (append places flat)
                      append (loop for at in (places-of-one-value place f x) for value = (attempt (maxima-substitute at x f))
                                   when (and value (real-at value) (with-value (x (real-at at)) (stays-real f))) collect (cons value at)))))
    (need-no-others (make-list-of (cons f conditions)) (list x))
    (let ((best (and found (reduce (lambda (a b) (if (< (* sign (real-at (car b))) (* sign (real-at (car a)))) b a)) found))))
      (labels ((value-at (at)
                 ; beyond 10^7 angles have too few digits left
                 (let ((value (and (or (< (abs at) 1d7) (not (has-angle f x))) (value-where f x at))))
                   (and value (with-value (x at) (and (every 'stays-real f-and-slope) (every 'holds *assumptions*))) value)))
               (is-beyond (at &aux (value (value-at at)))
                 (and value (< (* sign value) (- (* sign (real-at (car best))) (* 1d-9 (with-value (x at) (magnitude-of f)))))))
               ; -ln(x) goes on and on beside 0, if slowly.
               (goes-on-beside (at)
                 (loop for side in '(-1 1)
                       for (a b c) = (mapcar (lambda (distance) (value-at (+ at (* side distance (if (zerop at) 1 at))))) '(1d-7 1d-9 1d-11))
                       thereis (and a b c (< (* sign (- c b)) (* 0.95d0 sign (- b a)) (* -1d-9 (abs a)))))))
        (unless (and best (notany #'is-beyond (append *far-places* (places-for f x) (mapcan 'places-beside ends) (turns-away (cdr best) f x)))
                     (notany #'goes-on-beside (append ends (breaks-of f x *far-places*))))
          (refuse (if (assoc "found" *notes* :test 'equal) "unsure" "noextreme")))
        (unless (can-have-value x (cdr best)) (refuse "unsure"))) ; (n - 3/2)^2 is least beside it for a whole n
      ; Of cos(x)^2 both 2 pi c and pi + 2 pi c are such places, which are pi c.
      (let ((places (cons (cdr best) (loop for (value . at) in found
                                           when (and (is-near (real-at value) (real-at (car best))) (not (eq at (cdr best)))) collect at))))
        (if (constants-of (cdr best)) (setq places (with-turns-joined (without-known-turns places)))
            (progn (forget-note "conditional") (setq places (remove-duplicates places :test 'is-near :key 'real-at :from-end t))))
        (when (or (cdr places) (member places flat :test 'equal)) (note "many"))
        (make-list-of (list (simplest (without-idle-periods (car best))) (make-list-of (list (solution-of x (car places))))))))))
; Of sin(x) + 1/x^2 each turn has another value.
(defun turns-away (place f x)
  (let ((at (real-at (without-idle-periods place))) (turn (whole-turn f x)))
    (and at turn (loop for count in '(-100 -10 -1 1 10 100) collect (+ at (* count turn))))))
; The slope of sqrt(2 + cos(x)) is zero at pi c, where every second value is the largest. Of e^-t sin(t) each is another one.
(defun places-of-one-value (place f x)
  (let ((constant (car (period-constants place))))
    (cond ((null constant) (list place))
          ((loop for count from 1 to (if (is-steady constant place) 12 0)
                 for places = (loop for i below count collect (period-sum (maxima-substitute i constant place) (times count (change-by constant place))))
                 when (every (lambda (at) (does-nothing constant (maxima-substitute at x f))) places) return places))
          (t (loop for k from 0 to 24 for i = (if (evenp k) (/ k -2) (/ (+ k 1) 2)) ; 0, 1, -1, 2
                   append (remove-if-not (lambda (at) (with-value (x (real-at at)) (every 'holds *assumptions*))) (value-at-turn i constant place)))))))
